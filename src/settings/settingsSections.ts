import type { TFunction } from 'i18next';
import type { StorageUsage } from '../attachments/storageQuota';
import { EXACT_ALARMS_DENIED, NOTIFICATIONS_DENIED } from '../platform/reminders';
import type { RowEntry } from './SettingsRow';
import type { RowKind } from './settingsRows';

export interface SettingsSection {
  title: string;
  footer?: string;
  destructive?: boolean;
  data: Array<RowEntry & { component: RowKind }>;
}

export interface SettingsSituation {
  isSignedIn: boolean;
  hasDebugMenu: boolean;
  notifications: string | null;
  exactAlarms: string | null;
  storage: StorageUsage | null;
}

/** The sections of the settings in order, without what does not apply to this user or phone. */
export function settingsSections(t: TFunction, situation: SettingsSituation): SettingsSection[] {
  const { isSignedIn, hasDebugMenu, notifications, exactAlarms, storage } = situation;
  const row = (component: RowKind, name: string, isShown = true, field?: string) =>
    isShown ? [{ component, name, ...(field && { field }) }] : [];
  const plan = t(storage?.pro ? 'attachments.storage.proPlan' : 'attachments.storage.freePlan');

  const sections: Array<SettingsSection | false> = [
    hasDebugMenu && {
      title: t('debug.section.title'),
      footer: t('debug.section.menuFooter'),
      data: row('DebugRow', t('debug.title')),
    },
    {
      title: t('settingsSections.account'),
      footer:
        isSignedIn && storage
          ? t(storage.full ? 'attachments.storage.footerFull' : 'attachments.storage.footer', { plan })
          : undefined,
      data: [
        ...row('LinkDeviceRow', t('settings.linkDevice')),
        ...row('DesktopRow', t('settings.desktopApp')),
        ...row('PasswordRow', 'Password', isSignedIn),
        ...row('StatsRow', t('stats.title'), isSignedIn),
        ...row('ExportDataRow', t('settings.exportData'), isSignedIn),
        ...row('StorageRow', t('attachments.storage.row'), isSignedIn && !!storage),
      ],
    },
    {
      title: t('settingsSections.customisation'),
      data: [
        ...row('ThemeRow', t('settings.theme')),
        ...row('LanguageRow', t('settings.language')),
        ...row('FirstDayOfTheWeekRow', t('settings.firstDayOfWeek')),
        ...row('DateFormatRow', t('settings.dateFormat')),
        ...row('ShortListNamesRow', t('settings.shortListNames')),
        ...row('SoundRow', t('settings.sound')),
        ...row('HapticsRow', t('settings.haptics')),
      ],
    },
    {
      title: t('settingsSections.listsAndPresets'),
      data: [
        ...row('EditLists', t('settings.editLists')),
        ...row('DefaultListRow', t('settings.defaultList')),
        ...row('SchedulePresets', t('settings.schedulePresets')),
        ...row('ComposerSlots', t('settings.composerSlots')),
      ],
    },
    {
      title: t('settingsSections.taskBehaviour'),
      data: [
        ...row('NewTaskPosition', t('settings.newTaskPosition')),
        ...row('EditOnTapRow', t('settings.editOnTap')),
        ...row('SeparateNotesRow', t('settings.separateNotes')),
        ...row('HideCompletedRow', t('settings.hideCompleted')),
        ...row('ShowTrailingDaysRow', t('settings.showTrailingDays')),
      ],
    },
    isSignedIn && {
      title: t('settingsSections.sharing'),
      data: [
        ...row('ShareInvitesRow', t('sharing.invites.title')),
        ...row('SharedWithMeRow', t('sharing.sharedWithMe.title')),
        ...row('SharedByMeRow', t('sharing.sharedByMe.title')),
      ],
    },
    {
      title: t('settingsSections.notifications'),
      footer: t(isSignedIn ? 'settings.notificationsFooterSignedIn' : 'settings.dailyReminderFooter'),
      data: [
        ...row('NotificationsOff', t('settings.notificationsOff'), notifications === NOTIFICATIONS_DENIED),
        ...row(
          'ExactAlarmsOff',
          t('settings.exactAlarmsOff'),
          exactAlarms === EXACT_ALARMS_DENIED && notifications !== NOTIFICATIONS_DENIED,
        ),
        ...row('NotifyPref', t('settings.notifyAssignments'), isSignedIn, 'notifyAssignments'),
        ...row('NotifyPref', t('settings.notifyAssignmentsGrouped'), isSignedIn, 'notifyAssignmentsGrouped'),
        ...row('NotifyPref', t('settings.notifyShareInvites'), isSignedIn, 'notifyShareInvites'),
        ...row('NotifyBefore', t('settings.notifyBefore')),
        ...row('DailyReminder', t('settings.dailyReminder')),
        ...row('DailyReminderTime', t('settings.dailyReminderTime')),
      ],
    },
    {
      title: t('settingsSections.privacy'),
      footer: t('settings.diagnosticsFooter'),
      data: row('DiagnosticsRow', t('settings.diagnostics')),
    },
    {
      title: t('settingsSections.about'),
      footer: t('settings.feedbackFooter'),
      data: [...row('ReplayIntro', t('onboarding.replayIntro')), ...row('Feedback', t('settings.feedback'))],
    },
    isSignedIn && {
      title: t('settingsSections.dangerZone'),
      footer: t('settings.deleteAccountFooter'),
      destructive: true,
      data: row('DeleteAccountRow', t('settings.deleteAccount')),
    },
  ];
  return sections.filter((section) => section !== false);
}
