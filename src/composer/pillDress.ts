import { COMPOSER_PANEL_ENABLED } from '../ui/sessionSurfaces';

// A "dress" says which controls a composer pill shows, for new tasks (dock) or for edits (flap). Every field is a
// number, so that components can read any of them by name: 0 for no or 1 for yes, except in `badge` and `glyph`.

/** The pill for new tasks, at the bottom of the home screen. */
export const PILL_DOCK = 'dock';
/** The pill for a row's edit, on the action sheet's top edge. */
export const PILL_FLAP = 'flap';
export type PillPlace = typeof PILL_DOCK | typeof PILL_FLAP;

export const GLYPH_PLUS = 0;
export const GLYPH_KEYBOARD = 1;
export const GLYPH_LOCK = 2;

export interface PillDressInputs {
  place: PillPlace;
  /** Whether the pill for new tasks is the only one, and also serves to edit rows. */
  sole?: boolean;
  live?: boolean;
  editing?: boolean;
  kind?: 'task' | 'note' | 'bookmark' | null;
  hasText?: boolean;
  /** The text differs from that before the edit. */
  edited?: boolean;
  menuOpen?: boolean;
  /** The user may only view the list. */
  locked?: boolean;
  reminder?: boolean;
  attachments?: number;
  quickAvailable?: boolean;
  /** The quick action switches where new tasks go. Its button is then at the pill's start instead of its end. */
  quickLeads?: boolean;
  /** Notes are shown in a view of their own, apart from tasks. */
  split?: boolean;
  inbox?: boolean;
  /** The user is in the notes view, so the pill begins a new note. */
  newNote?: boolean;
  bookmark?: boolean;
}

export interface PillDress {
  live: number;
  edit: number;
  panel: number;
  grabber: number;
  /** The field spans the pill's full width, behind the controls. */
  spans: number;
  trash: number;
  toggleSeat: number;
  toggle: number;
  lead: number;
  clear: number;
  clearFollowed: number;
  undo: number;
  /** The number of attachments. */
  badge: number;
  quickSeat: number;
  quick: number;
  /** The quick action will show once a writing session begins. */
  quickAhead: number;
  plus: number;
  glyph: number;
  plusMuted: number;
  disc: number;
  inboxSeat: number;
  inbox: number;
  discLive: number;
  locked: number;
  opensNote: number;
  label: number;
  capitals: number;
  chip: number;
}

export function pillDressFor(inputs: PillDressInputs): PillDress {
  'worklet';
  const flag = (on: unknown) => (on ? 1 : 0);
  const dock = inputs.place !== PILL_FLAP;
  // While a row is edited, only the pill for edits is in use, unless the one for new tasks does both.
  const mine = dock ? inputs.sole || !inputs.editing : inputs.editing;
  const on = mine && inputs.live;
  const edit = mine && inputs.editing;
  const lock = dock && inputs.locked;
  const { quickLeads: leads, quickAvailable: can, menuOpen: menu, attachments = 0 } = inputs;

  const trash = flag(edit && inputs.kind !== 'bookmark');
  const toggleSeat = flag(dock && leads && !lock);
  const toggle = flag(toggleSeat && on && can);
  const undo = flag(edit && inputs.edited);
  const badge = dock && !on && attachments > 0 ? attachments : 0;
  const quickAhead = flag(!lock && can && !leads);
  const quick = flag(on && quickAhead);
  const plus = flag(on || lock);
  const inboxSeat = flag(dock && !inputs.split);
  const opensNote = flag(dock && inputs.newNote && !lock);
  const panel = flag(on && COMPOSER_PANEL_ENABLED);
  let glyph = GLYPH_PLUS;
  if (lock) glyph = GLYPH_LOCK;
  else if (menu) glyph = GLYPH_KEYBOARD;

  return {
    live: flag(on),
    edit: flag(edit),
    panel,
    grabber: panel,
    spans: flag(on),
    trash,
    toggleSeat,
    toggle,
    lead: flag(trash || toggle),
    clear: flag((dock || edit) && inputs.hasText),
    clearFollowed: flag(undo || badge > 0 || quick || plus),
    undo,
    badge,
    quickSeat: flag(!leads),
    quick,
    quickAhead,
    plus,
    glyph,
    plusMuted: flag(lock || (inputs.reminder && !menu)),
    disc: flag(dock && inputs.split),
    inboxSeat,
    inbox: flag(inboxSeat && inputs.inbox),
    discLive: flag(!on),
    locked: flag(lock),
    opensNote,
    label: flag(lock && !edit),
    capitals: flag(edit && inputs.kind === 'bookmark'),
    chip: flag(dock && !on && inputs.bookmark && !lock && !opensNote),
  };
}

type EditInputs = Pick<PillDressInputs, 'kind' | 'hasText' | 'reminder' | 'quickAvailable' | 'quickLeads'>;

/** Which controls the pill for edits shows before the edit's first render. */
export function flapEditDress(inputs: EditInputs): PillDress {
  'worklet';
  return pillDressFor({ ...inputs, place: PILL_FLAP, live: true, editing: true });
}

/** What the pill for edits shows after an edit: its controls keep their places and looks until it has left. */
export function flapRestDress(inputs: Pick<EditInputs, 'kind' | 'quickAvailable' | 'quickLeads'>): PillDress {
  'worklet';
  return { ...flapEditDress({ ...inputs, hasText: true }), live: 0, edit: 0 };
}

/**
 * The controls of the pill for new tasks. `ahead` is true while a writing session has begun but is not rendered yet.
 */
export function dockSeenDress({
  rendered,
  session,
  ahead,
}: {
  rendered: PillDress;
  session: PillDress;
  ahead: boolean;
}): PillDress {
  'worklet';
  return ahead && rendered.live !== 1 ? session : rendered;
}
