import { type DerivedValue, makeMutable } from 'react-native-reanimated';

// The state of the composer or edit session, for everything that is animated with it. It mirrors the store, but can be
// ahead of it when the keyboard's first frame arrives. Only the transitions in this file write it, on either thread.

/** The values of `composerFieldSV` for the composer's own field, and for the flap's field, in which a row is edited. */
export const COMPOSER_FIELD_DOCK = 1;
export const COMPOSER_FIELD_FLAP = 2;
/** A value of `flapBaseSV`: the flap, in which a row is edited, shows in full without waiting for the keyboard. */
export const FLAP_LEADS = -1;

const menuVisible = makeMutable(0);
const focused = makeMutable(0);
const field = makeMutable(0);
const editing = makeMutable<string | null>(null);
const sheetOpen = makeMutable(0);
const sheetRequests = makeMutable(0);
const flapBase = makeMutable(0);

/** 1 while a composer or edit session is open. */
export const composerMenuVisibleSV: DerivedValue<number> = menuVisible;
/** 1 while the composer's or the flap's field has the focus. */
export const composerFocusedSV: DerivedValue<number> = focused;
/** The text field in use: one of the `COMPOSER_FIELD_…` constants, or 0. */
export const composerFieldSV: DerivedValue<number> = field;
/** The id of the row being edited, or null. */
export const currentlyEditingTaskIdSV: DerivedValue<string | null> = editing;
/** 1 while the action sheet stands in for the keyboard. */
export const scheduleSheetOpenSV: DerivedValue<number> = sheetOpen;
/** @offered Counts the requests to open the action sheet, also while it is open. */
export const scheduleMenuOpenRequestSV: DerivedValue<number> = sheetRequests;
/** The keyboard height that the flap rests on, or `FLAP_LEADS` while the flap does not wait for the keyboard. */
export const flapBaseSV: DerivedValue<number> = flapBase;

// Transitions

/** Records which field has the focus. While a row is being edited, the docked composer's field does not count. */
export function fieldTakesFocus(taken: number): void {
  'worklet';
  if (taken === COMPOSER_FIELD_FLAP || editing.get() === null) field.set(taken);
  focused.set(1);
}

/** During an edit `composerFieldSV` keeps its value even without the focus: the flap stays until the edit ends. */
export function fieldLosesFocus(): void {
  'worklet';
  focused.set(0);
  if (editing.get() === null) field.set(0);
}

export function composerOpens(): void {
  'worklet';
  menuVisible.set(1);
}

export function composerCloses(): void {
  'worklet';
  menuVisible.set(0);
  focused.set(0);
  field.set(0);
}

export function editBegins(rowId: string): void {
  'worklet';
  editing.set(rowId);
  menuVisible.set(1);
  field.set(COMPOSER_FIELD_FLAP);
}

export function sheetOpens(): void {
  'worklet';
  sheetOpen.set(1);
  sheetRequests.set(sheetRequests.get() + 1);
}

export function sheetCloses(): void {
  'worklet';
  sheetOpen.set(0);
}

export function sessionEnds(): void {
  'worklet';
  editing.set(null);
  sheetCloses();
  composerCloses();
}

export function flapRestsOn(height: number): void {
  'worklet';
  flapBase.set(height);
}

// Predicates

/**
 * The values that the predicates read. A reaction or an animated style only runs for values that it mentions itself, so
 * it has to pass this record on: `sessionUp(sessionMotion)`.
 */
export const sessionMotion = { menuVisible, focused, editing, sheetOpen } as {
  readonly menuVisible: DerivedValue<number>;
  readonly focused: DerivedValue<number>;
  readonly editing: DerivedValue<string | null>;
  readonly sheetOpen: DerivedValue<number>;
};

type SessionMotion = typeof sessionMotion;

/** Whether something is being written or edited. A field that has only just been touched does not count yet. */
export function sessionLive(session: SessionMotion): boolean {
  'worklet';
  return session.menuVisible.get() === 1 || session.editing.get() !== null || session.sheetOpen.get() === 1;
}

/** Whether something is being written or edited, or a text field for it has just been touched. */
export function sessionUp(session: SessionMotion): boolean {
  'worklet';
  return session.focused.get() === 1 || sessionLive(session);
}

/** Whether list pills and strips show above the composer: from the first touch of its field until the session ends. */
export function pillsSessionLive(session: Pick<SessionMotion, 'menuVisible' | 'focused'>): boolean {
  'worklet';
  return session.menuVisible.get() === 1 || session.focused.get() === 1;
}
