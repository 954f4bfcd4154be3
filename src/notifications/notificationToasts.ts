import { openNotificationsScreen } from '../app/navigation';
import { NOTIFY_PREF_FOR_TYPE, resolveNotifyPref } from '../db/notifyPrefs';
import i18n from '../i18n/i18n';
import { device } from '../platform/device';
import { getState } from '../store/access';
import { whenSessionRenders } from '../store/heldView';
import { hapticImpact } from '../ui/haptics';
import { toast } from '../ui/toast';
import { burstOf } from './burst';
import { actorName, namedTasks } from './notificationRowWords';
import type { NotificationItem, PushPayload } from './records';
import { isUnread } from './timeline';

// A notification that arrives while the app is in the foreground is shown as a toast. A newer version of the same
// notification gets another toast.

const TOAST_MS = 5000;
/** Assignments that one person makes within this time of each other share a toast. */
const GROUP_WINDOW_MS = 5000;

interface Words {
  title: string;
  body: string;
}

interface AssignmentGroup {
  toastId: string;
  lastAt: number;
  /** The group's notifications, newest first. */
  rows: NotificationItem[];
}

/** By notification id, the `createdAt` of the version that was handled last, whether it led to a toast or not. */
const announced = new Map<string, string>();
const raised = new Set<string>();
/** Assignments that share a toast, by the id of the person who made them. */
const groups = new Map<string, AssignmentGroup>();
let groupCount = 0;
let isScreenFocused = false;

function mayShow(type: string): boolean {
  if (isScreenFocused || device().lifecycle.current() === 'background') return false;
  const field = Object.hasOwn(NOTIFY_PREF_FOR_TYPE, type) ? NOTIFY_PREF_FOR_TYPE[type] : undefined;
  return !field || resolveNotifyPref(getState().settings?.[field]);
}

function showToast(toastId: string, wordsNow: () => Words): void {
  raised.add(toastId);
  whenSessionRenders(() => {
    // The toast was dismissed while it waited for its turn.
    if (!raised.has(toastId)) return;
    const { title, body } = wordsNow();
    toast.show({
      id: toastId,
      icon: 'bell.fill',
      title,
      message: body || undefined,
      duration: TOAST_MS,
      isNews: true,
      action: {
        label: i18n.t('notifications.view'),
        onPress() {
          hapticImpact('light');
          openNotificationsScreen();
        },
      },
    });
  });
}

function assignedTasks(row: NotificationItem): { count: number; texts: string[] } {
  const burst = burstOf(row);
  if (burst) return { count: burst.count, texts: burst.tasks.map(({ text }) => text) };
  const count = row.data?.count;
  if (typeof count === 'number' && count > 0) return { count, texts: [] };
  return { count: 1, texts: row.body ? [row.body] : [] };
}

/** One text for all assignments by the same person. `rows` are newest first. */
function assignmentGroupWords(rows: readonly NotificationItem[]): Words {
  const [newest] = rows;
  if (rows.length === 1) return newest;
  const assigned = rows.map(assignedTasks);
  const count = assigned.reduce((sum, tasks) => sum + tasks.count, 0);
  const texts = assigned.flatMap((tasks) => tasks.texts);
  return {
    title: i18n.t('notifications.row.assignedMany', { name: actorName(newest, i18n.t), count }),
    body: namedTasks(texts, count, i18n.t),
  };
}

function joinGroup(userId: string, row: NotificationItem): void {
  const now = Date.now();
  let group = groups.get(userId);
  if (!group || now - group.lastAt > GROUP_WINDOW_MS) {
    group = { toastId: `notification:assigned:${userId}:${++groupCount}`, lastAt: now, rows: [] };
    groups.set(userId, group);
  }
  group.lastAt = now;
  group.rows = [row, ...group.rows.filter(({ id }) => id !== row.id)];
  const { toastId } = group;
  // The text is made when the toast shows, and so includes assignments that came while it waited.
  showToast(toastId, () => assignmentGroupWords(group.rows));
}

export function wasAnnounced({ id, createdAt }: NotificationItem): boolean {
  return announced.get(id) === createdAt;
}

export function announceNotification(row: NotificationItem): void {
  if (wasAnnounced(row)) return;
  announced.set(row.id, row.createdAt);
  if (!isUnread(row) || !mayShow(row.type)) return;
  const actorId = row.actor?.id;
  if (row.type === 'task_assigned' && actorId) joinGroup(actorId, row);
  else showToast(`notification:${row.id}`, () => row);
}

/** Shows a toast for a push whose notification is not in the feed. */
export function announcePush({ id, type, title, body }: Words & Pick<PushPayload, 'id'> & { type: string }): void {
  if ((title || body) && mayShow(type)) showToast(`notification:${id}`, () => ({ title, body }));
}

function dismiss(toastId: string): void {
  raised.delete(toastId);
  toast.dismiss(toastId);
}

/** Removes the toasts of withdrawn notifications. A toast for several assignments stays while others are left in it. */
export function takeBackToasts(ids: ReadonlySet<string>): void {
  for (const id of ids) if (raised.has(`notification:${id}`)) dismiss(`notification:${id}`);
  for (const [userId, group] of groups) {
    const left = group.rows.filter(({ id }) => !ids.has(id));
    if (left.length === group.rows.length) continue;
    group.rows = left;
    if (!left.length) {
      dismiss(group.toastId);
      groups.delete(userId);
    } else if (toast.isLive(group.toastId)) showToast(group.toastId, () => assignmentGroupWords(group.rows));
  }
}

function dismissRaised(): void {
  for (const toastId of raised) toast.dismiss(toastId);
  raised.clear();
  groups.clear();
}

/** While the notifications screen is open there are no toasts, since it shows the notifications itself. */
export function setNotificationsScreenFocused(focused: boolean): void {
  isScreenFocused = focused;
  if (focused) dismissRaised();
}

export function clearNotificationToasts(): void {
  dismissRaised();
  announced.clear();
}
