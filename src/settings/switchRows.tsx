import type { UnknownAction } from '@reduxjs/toolkit';
import type { ComponentType } from 'react';
import { useDispatch, useSelector } from 'react-redux';
import { ASSIGNMENTS_GROUPED_FIELD, resolveAssignmentsGrouped, resolveNotifyPref } from '../db/notifyPrefs';
import type { AppSettings } from '../db/records';
import { reconcileTelemetryConsent } from '../diagnostics/telemetryConsent';
import { setViewMode } from '../store/sessionSlice';
import {
  setAssignmentsGrouped,
  setEditOnTap,
  setHapticsEnabled,
  setHideCompleted,
  setNotifyPref,
  setSeparateNotes,
  setShortListNames,
  setShowTrailingDays,
  setSoundEnabled,
  setTelemetryEnabled,
} from '../store/settingsSlice';
import type { RootState } from '../store/state';
import { resolveTelemetryEnabled } from '../telemetry/telemetryConsentField';
import { type IconProps, PersonIcon, SharedIcon, SoundIcon } from '../ui/icons';
import {
  CarriedIcon,
  GroupIcon,
  HapticsIcon,
  HideIcon,
  ReportIcon,
  SeparateIcon,
  ShortNamesIcon,
  TapIcon,
} from './rowIcons';
import { type RowProps, SettingsRow } from './SettingsRow';

interface Switch {
  Icon: ComponentType<IconProps>;
  isOn(settings: AppSettings): boolean;
  /** The actions to dispatch, in order. */
  set(on: boolean): UnknownAction[];
  after?(on: boolean): void;
}

/** The whole row reacts to a press, not only its switch. */
function SwitchRow({ item, preference: { Icon, isOn, set, after } }: RowProps & { preference: Switch }) {
  const dispatch = useDispatch();
  const on = useSelector((state: RootState) => isOn(state.settings));
  return (
    <SettingsRow
      label={item.name}
      Icon={Icon}
      isOn={on}
      onSwitch={(wanted) => {
        for (const action of set(wanted)) dispatch(action);
        after?.(wanted);
      }}
    />
  );
}

const switchRow = (preference: Switch) => (props: RowProps) => <SwitchRow {...props} preference={preference} />;

export const SoundRow = switchRow({
  Icon: SoundIcon,
  isOn: ({ soundEnabled }) => !!soundEnabled,
  set: (on) => [setSoundEnabled(on)],
});
export const HapticsRow = switchRow({
  Icon: HapticsIcon,
  isOn: ({ hapticsEnabled }) => !!hapticsEnabled,
  set: (on) => [setHapticsEnabled(on)],
});
/** Switching this off also leaves the home screen's notes view, which then no longer exists. */
export const SeparateNotesRow = switchRow({
  Icon: SeparateIcon,
  isOn: ({ separateNotes }) => !!separateNotes,
  set: (on) => [setSeparateNotes(on), ...(on ? [] : [setViewMode('tasks')])],
});
export const EditOnTapRow = switchRow({
  Icon: TapIcon,
  isOn: ({ editOnTap }) => !!editOnTap,
  set: (on) => [setEditOnTap(on)],
});
export const ShowTrailingDaysRow = switchRow({
  Icon: CarriedIcon,
  isOn: ({ showTrailingDays }) => !!showTrailingDays,
  set: (on) => [setShowTrailingDays(on)],
});
export const ShortListNamesRow = switchRow({
  Icon: ShortNamesIcon,
  isOn: ({ shortListNames }) => !!shortListNames,
  set: (on) => [setShortListNames(on)],
});
export const HideCompletedRow = switchRow({
  Icon: HideIcon,
  isOn: ({ hideCompletedMobile }) => !!hideCompletedMobile,
  set: (on) => [setHideCompleted(on)],
});
export const DiagnosticsRow = switchRow({
  Icon: ReportIcon,
  isOn: ({ telemetryEnabledMobile }) => resolveTelemetryEnabled(telemetryEnabledMobile),
  set: (on) => [setTelemetryEnabled(on)],
  after: (consent) => void reconcileTelemetryConsent({ consent }),
});

const notifyPref = (field: 'notifyAssignments' | 'notifyShareInvites', Icon: Switch['Icon']) =>
  switchRow({
    Icon,
    isOn: (settings) => resolveNotifyPref(settings[field]),
    set: (enabled) => [setNotifyPref({ field, enabled })],
  });

const NOTIFY_ROWS = new Map([
  ['notifyAssignments', notifyPref('notifyAssignments', PersonIcon)],
  ['notifyShareInvites', notifyPref('notifyShareInvites', SharedIcon)],
  [
    ASSIGNMENTS_GROUPED_FIELD,
    switchRow({
      Icon: GroupIcon,
      isOn: ({ notifyAssignmentsGrouped }) => resolveAssignmentsGrouped(notifyAssignmentsGrouped),
      set: (on) => [setAssignmentsGrouped(on)],
    }),
  ],
]);

export function NotifyPrefRow(props: RowProps) {
  const Row = NOTIFY_ROWS.get(props.item.field ?? '');
  return Row ? <Row {...props} /> : null;
}
