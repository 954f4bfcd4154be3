import { expect, test } from 'vitest';
import type { RootState } from '../store/state';
import { selectTakesAssignees } from './mentionContext';

const draft = { composerMenuVisible: true, viewMode: 'tasks', tempTask: { listId: 'home' } };
const edit = { ...draft, currentlyEditingTaskId: 't1' };

test.each([
  { what: 'a draft', session: draft, takes: true },
  { what: 'a draft left in the closed composer', session: { ...draft, composerMenuVisible: false }, takes: false },
  { what: 'a draft of no list', session: { ...draft, tempTask: {} }, takes: false },
  { what: 'a draft that becomes a note', session: { ...draft, viewMode: 'notes' }, takes: false },
  { what: 'a task edited in the notes view', session: { ...edit, viewMode: 'notes' }, takes: true },
  { what: 'an edited note', session: { ...edit, tempTask: { listId: 'home', _kind: 'note' } }, takes: false },
  { what: "a viewer's list", session: { ...draft, tempTask: { listId: 'viewed' } }, takes: false },
])('$what takes assignees: $takes', ({ session, takes }) => {
  const state = {
    nonPersistent: session,
    settings: { separateNotes: true },
    sharing: { roleByResourceId: { viewed: 'viewer' } },
  } as unknown as RootState;
  expect(selectTakesAssignees(state)).toBe(takes);
});
