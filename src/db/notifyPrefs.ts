// Which notifications the user wants. A setting that the user has never changed has its default.

const NOTIFY_PREF_FIELDS = ['notifyAssignments', 'notifyShareInvites'] as const;
export type NotifyPrefField = (typeof NOTIFY_PREF_FIELDS)[number];
const NOTIFY_PREF_DEFAULT = true;

export const ASSIGNMENTS_GROUPED_FIELD = 'notifyAssignmentsGrouped';
const ASSIGNMENTS_GROUPED_DEFAULT = false;

export const NOTIFY_PREF_FOR_TYPE: Readonly<Record<string, NotifyPrefField | undefined>> = {
  task_assigned: 'notifyAssignments',
  tasks_assigned: 'notifyAssignments',
  share_invite: 'notifyShareInvites',
};

export function isNotifyPrefField(field: string): field is NotifyPrefField {
  return (NOTIFY_PREF_FIELDS as readonly string[]).includes(field);
}

/** Fields that accept only true and false, not values such as 0 and 1. */
export function isBooleanOnlyNotifyField(field: string): boolean {
  return isNotifyPrefField(field) || field === ASSIGNMENTS_GROUPED_FIELD;
}

export function resolveNotifyPref(value: unknown): boolean {
  return typeof value === 'boolean' ? value : NOTIFY_PREF_DEFAULT;
}

export function resolveAssignmentsGrouped(value: unknown): boolean {
  return typeof value === 'boolean' ? value : ASSIGNMENTS_GROUPED_DEFAULT;
}
