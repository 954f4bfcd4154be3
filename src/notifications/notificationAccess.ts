import i18n from '../i18n/i18n';
import { device } from '../platform/device';
import {
  EXACT_ALARMS_DENIED,
  EXACT_ALARMS_GRANTED,
  type ExactAlarmAccess,
  NOTIFICATIONS_DENIED,
  NOTIFICATIONS_GRANTED,
  NOTIFICATIONS_UNDETERMINED,
  type NotificationPermission,
} from '../platform/reminders';
import { hapticImpact } from '../ui/haptics';
import { toast } from '../ui/toast';

// Permissions are asked for only when the reason is plain, for example right after the user has set a reminder.

const HINT_DURATION_MS = 6000;

/** The device's answer; null when it is none of the expected ones or the device fails to give one. */
async function answerOf<Answer>(
  ask: () => Promise<Answer> | undefined,
  expected: readonly Answer[],
): Promise<Answer | null> {
  try {
    const answer = await ask();
    return expected.find((known) => known === answer) ?? null;
  } catch {
    return null;
  }
}

/** Null when the permission cannot be read. */
export function getNotificationPermission(): Promise<NotificationPermission | null> {
  return answerOf(
    () => device().utils.getNotificationPermission(),
    [NOTIFICATIONS_GRANTED, NOTIFICATIONS_DENIED, NOTIFICATIONS_UNDETERMINED],
  );
}

/** Whether the user has allowed or refused notifications, and so need not be asked again. */
let settled = false;
let asking: Promise<boolean> | null = null;

async function askForNotifications(): Promise<boolean> {
  const permission = await getNotificationPermission();
  if (permission === NOTIFICATIONS_UNDETERMINED)
    // Does not set `settled`, so that the user can be asked again: a browser may refuse to show the prompt, for
    // instance long after a touch.
    return (await answerOf(() => device().utils.requestNotificationPermission(), [true])) === true;
  settled = permission !== null;
  return false;
}

/** Asks the user to allow notifications, unless answered before. True if the user has just allowed them. */
export async function askForNotificationsInContext(): Promise<boolean> {
  if (settled && !asking) return false;
  asking ??= askForNotifications().finally(() => {
    asking = null;
  });
  return asking;
}

/** Null when the setting cannot be read, or when the device has no alarms of its own. */
export function getExactAlarmAccess(): Promise<ExactAlarmAccess | null> {
  return answerOf(() => device().alarms?.getExactAlarmAccess(), [EXACT_ALARMS_GRANTED, EXACT_ALARMS_DENIED]);
}

export function openExactAlarmSettings(): void {
  try {
    device().alarms?.openExactAlarmSettings();
  } catch {
    // The system has no settings page for exact alarms.
  }
}

async function offerExactAlarms(): Promise<boolean> {
  if ((await getExactAlarmAccess()) !== EXACT_ALARMS_DENIED) return false;
  if ((await getNotificationPermission()) !== NOTIFICATIONS_GRANTED) return false;
  // The device decides how often the user may be offered exact alarms.
  if (!(await answerOf(() => device().alarms?.takeExactAlarmAsk(), [true]))) return false;
  toast.show({
    id: 'exact-alarms',
    icon: 'bell.fill',
    title: i18n.t('settings.exactAlarmsOff'),
    duration: HINT_DURATION_MS,
    action: {
      label: i18n.t('settings.exactAlarmsOffAction'),
      onPress: () => {
        hapticImpact('light');
        openExactAlarmSettings();
      },
    },
  });
  return true;
}

let offering: Promise<boolean> | null = null;

/** Offers to turn on exact alarms if reminders may ring late without them. True when the offer was shown. */
export function askForExactAlarmsInContext(): Promise<boolean> {
  offering ??= offerExactAlarms().finally(() => {
    offering = null;
  });
  return offering;
}
