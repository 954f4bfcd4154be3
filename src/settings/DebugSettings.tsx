import { type ReactNode, useEffect, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { Pressable, ScrollView, StyleSheet, Text } from 'react-native';
import { isFieldProbeOn, startFieldProbe } from '../composer/fieldProbe';
import { isNativeDayList, setNativeDayList } from '../day/DayListBodyMemo';
import { countUnsyncedChanges, readUnsyncedChangeLog } from '../db/changeLog';
import { tolvoBookmarksForward, tolvoNotesForward, tolvoTasksForward } from '../db/moveForward';
import { getSyncMeta } from '../db/syncMeta';
import { getTodayString } from '../lib/dates';
import { PerfBus } from '../lib/perfMarks';
import { device } from '../platform/device';
import { forceFullRepull } from '../sharing/sharingState';
import { getStore } from '../store/access';
import { rehydrateFromDatabase } from '../sync/rehydrate';
import { syncNow } from '../sync/syncEngine';
import { telemetry } from '../telemetry/telemetry';
import { hapticImpact } from '../ui/haptics';
import { SETTINGS_CARD, SettingsCardSection, settingsStyles } from '../ui/settingsParts';
import { useTheme } from '../ui/useTheme';
import { countersText, movedForwardText, OUTBOX_ROWS, outboxText, syncStateText } from './debugReports';

// Tools for finding faults on a real phone. The result of every action is shown under its card.

/** Whether performance logging is switched on. Module state, so that it stays on after the page has closed. */
let PERF = false;

interface ActionButtonProps {
  label: string;
  onPress?(): void;
  haptic?: 'light' | 'medium';
  destructive?: boolean;
  disabled?: boolean;
}

/** A settings row whose height grows with its label. The labels here are long, as they say what a tap will do. */
function ActionButton({ label, onPress, haptic = 'light', destructive = false, disabled = false }: ActionButtonProps) {
  const { colors } = useTheme();
  const color = destructive ? colors.menuDestructive : colors.accentInk;
  return (
    <Pressable
      role="button"
      disabled={disabled || !onPress}
      onPress={() => {
        hapticImpact(haptic);
        onPress?.();
      }}
      style={({ pressed }) => [settingsStyles.row, styles.row, pressed && { backgroundColor: colors.highlight }]}
    >
      <Text style={[settingsStyles.justText, { color: disabled ? colors.textDim : color }]}>{label}</Text>
    </Pressable>
  );
}

function StatusLine({ text, mono = false }: { text: string; mono?: boolean }) {
  const { colors } = useTheme();
  if (!text) return null;
  return (
    <Text selectable role="status" style={[styles.status, mono && styles.mono, { color: colors.textDim }]}>
      {text}
    </Text>
  );
}

interface CardProps {
  title: string;
  footer: string;
  status: string;
  mono?: boolean;
  children: ReactNode;
}

function Card({ title, footer, status, mono, children }: CardProps) {
  return (
    <>
      <SettingsCardSection title={title} footer={footer}>
        {children}
      </SettingsCardSection>
      <StatusLine text={status} mono={mono} />
    </>
  );
}

const messageOf = (error: unknown) => (error as Error | null)?.message || String(error);

/** The status line of a card. It shows the result of whichever action ends last. */
function useStatus() {
  const [status, show] = useState('');
  /** Shows the text that `work` resolves to, or why it failed. */
  const report = (failure: string, work: () => Promise<string>) =>
    void work().then(show, (error) => show(`${failure}: ${messageOf(error)}`));
  return { status, show, report };
}

function PerfCard() {
  const { status, show } = useStatus();
  const [isPerfOn, setPerfOn] = useState(PERF);
  const [isHudOn, setHudOn] = useState(PerfBus.isHudVisible);
  const [isNative, setNative] = useState(isNativeDayList);
  const [isProbed, setProbed] = useState(isFieldProbeOn);

  const flipPerf = () => {
    PERF = !PERF;
    setPerfOn(PERF);
    console.info('[PERF]', PERF);
  };
  const flipHud = () => {
    const isWanted = !PerfBus.isHudVisible();
    PerfBus.setHudVisible(isWanted);
    setHudOn(isWanted);
    if (isWanted) setPerfOn(true);
  };
  const exportReport = () => {
    if (!PerfBus.getEvents().length) show('No perf events captured — enable PERF/HUD and reproduce first.');
  };
  return (
    <Card
      title="Perf instrumentation"
      footer="PERF writes lines to the development console. The overlay is a floating monitor on the device, a vitals pill and an event timeline, fed by every performance source: renders, the store, the database, sync, service calls, the move-forward and native stalls. The export shares the captured timeline as JSON. Switch them off when done."
      status={status}
    >
      <ActionButton
        label={isPerfOn ? 'PERF logging: ON (tap to disable)' : 'PERF logging: OFF (tap to enable)'}
        onPress={flipPerf}
      />
      <ActionButton
        label={isHudOn ? 'PerfHUD overlay: ON (tap to hide)' : 'PerfHUD overlay: OFF (tap to show)'}
        onPress={flipHud}
      />
      <ActionButton label="Export perf report (JSON)" onPress={exportReport} />
      <ActionButton
        label={
          isNative
            ? 'Native day list: ON (tap for the recycling list)'
            : 'Native day list: OFF, recycling list until relaunch (tap to enable)'
        }
        onPress={() => {
          setNativeDayList(!isNativeDayList());
          setNative(isNativeDayList());
        }}
      />
      <ActionButton
        label={
          isProbed
            ? 'Composer probe: ON until relaunch (recording)'
            : 'Composer probe: OFF (tap to record the composer this session)'
        }
        disabled={isProbed}
        onPress={() => {
          startFieldProbe();
          setProbed(isFieldProbeOn());
        }}
      />
    </Card>
  );
}

function SyncCard() {
  const { t } = useTranslation();
  const { status, show, report } = useStatus();
  const dump = async () => {
    const [meta, unsynced] = await Promise.all([getSyncMeta(), countUnsyncedChanges()]);
    console.info('[debug] sync state', meta, unsynced);
    return syncStateText(meta, unsynced);
  };
  const push = async () => {
    show('Pushing…');
    await syncNow('push');
    return `Push done. ${await countUnsyncedChanges()} change(s) still unsynced.`;
  };
  const pull = async () => {
    show('Pulling…');
    await syncNow('pull');
    return 'Pull done.';
  };
  const repull = async () => {
    show('Full re-pull running…');
    await forceFullRepull();
    return 'Full re-pull complete.';
  };
  const askToRepull = () =>
    device().alerts.show({
      title: 'Force full re-pull?',
      message:
        'Resets the sync cursor and re-pulls everything. Local rows the server does not send back get soft-deleted (this is the share-revoke reconcile path). Unsynced local edits are exempt.',
      buttons: [
        { text: t('debug.cancel'), style: 'cancel' },
        { text: 'Re-pull', style: 'destructive', onPress: () => report('Full re-pull failed', repull) },
      ],
      cancelable: true,
    });
  return (
    <Card
      title="Sync diagnostics"
      footer="The dump reads the cursor, the depth of the unsynced change log and the client id; collect it first when reporting a sync problem. Push and pull run one branch on demand instead of waiting for the debounce. The full re-pull resets the cursor and runs the share-revoke reconcile path."
      status={status}
    >
      <ActionButton label="Dump sync state" onPress={() => report('Sync state read failed', dump)} />
      <ActionButton label="Push now" onPress={() => report('Push failed', push)} />
      <ActionButton label="Pull now" onPress={() => report('Pull failed', pull)} />
      <ActionButton destructive haptic="medium" label="Force full re-pull" onPress={askToRepull} />
    </Card>
  );
}

function InspectorsCard() {
  const { status, show, report } = useStatus();
  const readOutbox = async () => {
    const rows = await readUnsyncedChangeLog(OUTBOX_ROWS);
    console.info('[debug] unsynced change_log', rows);
    return outboxText(rows);
  };
  const readCounters = async () => {
    const counters = JSON.parse(device().telemetry.readCounters() || '[]');
    console.info('[debug] telemetry counters', counters);
    return countersText(counters, getTodayString());
  };
  const moveForward = async () => {
    show('Running tolvo…');
    const tasks = await tolvoTasksForward('manual');
    const notes = await tolvoNotesForward('manual');
    const bookmarks = await tolvoBookmarksForward('manual');
    try {
      await rehydrateFromDatabase(getStore()!);
    } catch (error) {
      console.warn('[debug] simulateTolvo failed', error);
      throw error;
    }
    return movedForwardText(tasks.movedIds.length, notes.movedIds.length, bookmarks.movedIds.length);
  };
  return (
    <Card
      title="Inspectors"
      footer="The outbox shows which change-log rows are stuck, not only how many. The counters are otherwise write-only and seen once a day; this read does not consume them. The manual move-forward runs the real one of tasks, notes and bookmarks without changing the device clock."
      status={status}
      mono
    >
      <ActionButton label="Inspect outbox (unsynced)" onPress={() => report('Outbox read failed', readOutbox)} />
      <ActionButton label="Inspect telemetry counters" onPress={() => report('Counter read failed', readCounters)} />
      <ActionButton
        haptic="medium"
        label="Simulate tolvo-over now"
        onPress={() => report('Tolvo failed', moveForward)}
      />
    </Card>
  );
}

function TelemetryCard() {
  const { t } = useTranslation();
  const { status, show } = useStatus();
  const throwUncaught = () => {
    show(t('debug.status.telemetryThrew'));
    setTimeout(() => {
      throw new Error('test uncaught (debug menu)');
    }, 0);
  };
  const reject = () => {
    show(t('debug.status.telemetryRejected'));
    void Promise.reject(new Error('test rejection (debug menu)'));
  };
  const trackCaught = () => {
    telemetry.trackError(new Error('test caught (debug menu)'), { source: 'debug' });
    show(t('debug.status.telemetryCaught'));
  };
  const pushCrumb = () => {
    telemetry.crumb('user', 'debug breadcrumb', { ts: Date.now() });
    show(t('debug.status.telemetryBreadcrumb'));
  };
  return (
    <Card title={t('debug.section.telemetry')} footer={t('debug.section.telemetryFooter')} status={status}>
      <ActionButton label={t('debug.telemetryThrow')} onPress={throwUncaught} />
      <ActionButton label={t('debug.telemetryReject')} onPress={reject} />
      <ActionButton label={t('debug.telemetryCaught')} onPress={trackCaught} />
      <ActionButton label={t('debug.telemetryBreadcrumb')} onPress={pushCrumb} />
      <ActionButton label={t('debug.telemetryFakeCrashBlob')} />
    </Card>
  );
}

export function DebugSettings() {
  const { colors } = useTheme();
  useEffect(() => telemetry.track('debug.opened', { source: 'flag' }), []);
  return (
    <ScrollView style={{ backgroundColor: colors.bgCanvas }} contentContainerStyle={styles.page}>
      <PerfCard />
      <SyncCard />
      <InspectorsCard />
      <TelemetryCard />
    </ScrollView>
  );
}

const styles = StyleSheet.create({
  page: { paddingHorizontal: 16, paddingBottom: 32 },
  row: { height: 'auto', minHeight: SETTINGS_CARD.ROW_HEIGHT, paddingVertical: 12 },
  status: { fontSize: 12, lineHeight: 16, paddingHorizontal: 16, paddingBottom: 8 },
  mono: { fontFamily: 'monospace', fontSize: 11 },
});
