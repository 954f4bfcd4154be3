import { expect, test } from 'vitest';
import { dockSeenDress, flapRestDress, type PillDress, type PillDressInputs, pillDressFor } from './pillDress';

/** The dress without the fields that are 0. */
const worn = (dress: PillDress) => Object.fromEntries(Object.entries(dress).filter(([, value]) => value !== 0));
const ones = (names: string) => Object.fromEntries(names.split(' ').map((name) => [name, 1]));

const cases: Array<{ what: string; inputs: PillDressInputs; worn: object }> = [
  { what: 'an empty dock', inputs: { place: 'dock' }, worn: ones('quickSeat inboxSeat discLive') },
  {
    what: 'a dock with text and an offered bookmark',
    inputs: { place: 'dock', hasText: true, bookmark: true },
    worn: ones('quickSeat inboxSeat discLive clear chip'),
  },
  {
    what: 'a dock with attachments',
    inputs: { place: 'dock', attachments: 2, bookmark: true },
    worn: { ...ones('quickSeat inboxSeat discLive clearFollowed chip'), badge: 2 },
  },
  {
    what: 'a live dock',
    inputs: { place: 'dock', live: true, hasText: true, quickAvailable: true, attachments: 2, bookmark: true },
    worn: ones('live panel grabber spans clear clearFollowed quickSeat quick quickAhead plus inboxSeat'),
  },
  {
    what: 'a live dock with the sheet open',
    inputs: { place: 'dock', live: true, menuOpen: true, reminder: true },
    worn: ones('live panel grabber spans clearFollowed quickSeat plus glyph inboxSeat'),
  },
  {
    what: 'a live dock with the new-task position',
    inputs: { place: 'dock', live: true, quickLeads: true, quickAvailable: true },
    worn: ones('live panel grabber spans toggleSeat toggle lead clearFollowed plus inboxSeat'),
  },
  {
    what: 'a locked dock',
    inputs: { place: 'dock', locked: true, newNote: true, bookmark: true, quickAvailable: true, quickLeads: true },
    worn: { ...ones('clearFollowed plus plusMuted inboxSeat discLive locked label'), glyph: 2 },
  },
  {
    what: 'the notes view',
    inputs: { place: 'dock', split: true, newNote: true, inbox: true, bookmark: true },
    worn: ones('quickSeat disc discLive opensNote'),
  },
  {
    what: 'a dock while a row is edited elsewhere',
    inputs: { place: 'dock', live: true, editing: true, hasText: true },
    worn: ones('clear quickSeat inboxSeat discLive'),
  },
  {
    what: 'a flap editing a task',
    inputs: { place: 'flap', live: true, editing: true, kind: 'task', hasText: true, quickAvailable: true },
    worn: ones('live edit panel grabber spans trash lead clear clearFollowed quickSeat quick quickAhead plus'),
  },
  {
    what: 'a flap editing a bookmark',
    inputs: { place: 'flap', live: true, editing: true, kind: 'bookmark', edited: true },
    worn: ones('live edit panel grabber spans clearFollowed undo quickSeat plus capitals'),
  },
  {
    what: 'a flap without an edit',
    inputs: { place: 'flap', live: true, hasText: true, locked: true, split: true },
    worn: ones('quickSeat discLive'),
  },
];

test.each(cases)('$what', ({ inputs, worn: expected }) => {
  expect(worn(pillDressFor(inputs))).toEqual(expected);
});

test('a flap that leaves keeps its controls in place, but they answer no more', () => {
  expect(worn(flapRestDress({ kind: 'task' }))).toEqual(
    ones('panel grabber spans trash lead clear clearFollowed quickSeat plus'),
  );
});

test('the dock wears the session ahead of its render, never behind it', () => {
  const rest = pillDressFor({ place: 'dock' });
  const session = pillDressFor({ place: 'dock', live: true });
  const open = pillDressFor({ place: 'dock', live: true, menuOpen: true });

  expect(dockSeenDress({ rendered: rest, session, ahead: false })).toBe(rest);
  expect(dockSeenDress({ rendered: rest, session, ahead: true })).toBe(session);
  expect(dockSeenDress({ rendered: open, session, ahead: true })).toBe(open);
});
