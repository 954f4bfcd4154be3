/** What the composer's two quick buttons can do. */
export const SLOT_ACTIONS = [
  'setReminder',
  'newTaskPosition',
  'camera',
  'gallery',
  'attach',
  'newNote',
  'addBookmark',
  'newList',
  'assign',
  'none',
] as const;

export type SlotAction = (typeof SLOT_ACTIONS)[number];

export const SLOT_NONE: SlotAction = 'none';
export const DEFAULT_SLOT_LEFT: SlotAction = 'setReminder';
export const DEFAULT_SLOT_RIGHT: SlotAction = 'newTaskPosition';

export function normalizeSlotAction(value: unknown, fallback: SlotAction): SlotAction {
  return (SLOT_ACTIONS as readonly unknown[]).includes(value) ? (value as SlotAction) : fallback;
}

export function slotActionLabelKey<A extends string>(action: A): `composerSlots.action.${A}` {
  return `composerSlots.action.${action}`;
}
