import { beforeEach, describe, expect, test } from 'vitest';
import { openTestApp, type TestApp } from '../../tests/testApp';
import type { List } from '../db/records';
import { setSharingState } from '../sharing/sharingSlice';
import { addList, setLists } from '../store/listsSlice';
import { LIST_FILTER_ALL } from '../ui/uiConstants';
import { nameToSave, newListAfter } from './newList';
import { pickSortMode, toggleHiddenFromAll } from './pillMenuChoices';
import { markedSortChoice, menuPlaceFor, menuRowsFor, sortChoicesFor } from './pillMenuRules';

let app: TestApp;
const list = (id: string) => app.getState().lists.lists.find((one) => one.id === id)!;
const changes = async () => (await app.changes()).map(({ entityId, operation }) => `${operation} ${entityId}`);

beforeEach(async () => {
  app = await openTestApp();
  app.dispatch(setLists([]));
  for (const [id, sortKey] of Object.entries({ own: 'a0', theirs: 'a1', twin: 'a1' }))
    app.dispatch(addList({ id, list: id, color: '#7BA5FF', sortKey }));
  const entry = {
    shareId: 's',
    memberId: 'm',
    resourceType: 'list',
    resourceId: 'theirs',
    role: 'viewer',
    members: [],
  };
  app.dispatch(setSharingState({ ownedShares: [], invites: [], sharedWithMe: [entry] }));
});

describe('a choice is stored where it belongs', () => {
  test('an own list changes for everybody, another owner’s list only for the user', async () => {
    const before = (await changes()).length;
    pickSortMode(app.store, list('own'), 'alphabetical');
    toggleHiddenFromAll(app.store, list('own'));
    pickSortMode(app.store, list('theirs'), 'updated');
    toggleHiddenFromAll(app.store, list('theirs'));

    expect(list('own')).toMatchObject({ sortMode: 'alphabetical', hiddenFromAll: true, ownerHiddenFromAll: true });
    expect(list('theirs')).toMatchObject({ userSortMode: 'updated', hiddenFromAll: true, ownerHiddenFromAll: false });
    expect((await changes()).slice(before)).toEqual(['update own', 'update own']);

    pickSortMode(app.store, list('theirs'), null);
    expect(list('theirs').userSortMode).toBeNull();
  });

  test('the mode already in force changes nothing', async () => {
    const before = await changes();
    const { sortMode } = app.getState().settings;
    pickSortMode(app.store, LIST_FILTER_ALL, sortMode);
    pickSortMode(app.store, list('own'), sortMode);
    expect(list('own').sortMode ?? null).toBeNull();
    expect(await changes()).toEqual(before);
  });
});

test('a new list stands after the pressed one, or last where two keys leave no place', () => {
  const { lists } = app.getState().lists;
  const keyAfter = (id: string) => newListAfter(list(id), lists).sortKey!;
  expect(keyAfter('own') > 'a0' && keyAfter('own') < 'a1').toBe(true);
  expect(keyAfter('theirs') > 'a1').toBe(true);
});

test.each([
  { typed: '  Garden ', isNew: true, saved: 'Garden' },
  { typed: '   ', isNew: true, saved: 'Doom pile' },
  { typed: '   ', isNew: false, saved: 'Work' },
])('the name "$typed" is saved as "$saved"', ({ typed, isNew, saved }) => {
  expect(nameToSave(typed, { id: 'x', list: isNew ? '' : 'Work' } as List, isNew, 'Doom pile')).toBe(saved);
});

test('another owner’s list cannot be renamed, is left rather than deleted, and can follow its owner’s order', () => {
  const rows = menuRowsFor({ sharedWithMe: true, hidden: false, canAdd: false, canReorder: true, canShare: true });
  expect(rows.map(({ textKey, disabled }) => textKey.split('.')[1] + (disabled ? ' off' : ''))).toEqual([
    'editList',
    'sharingOptions',
    'hideFromAll',
    'reorder',
    'addAfter off',
    'leave',
  ]);
  const menu = { sortTarget: 'pref', userSortMode: null, currentSortMode: 'manual' } as const;
  expect([sortChoicesFor(menu)[0], markedSortChoice(menu)]).toEqual(['owner', 'owner']);
});

test.each([
  { pill: 'in the middle', x: 60, y: 100, place: { left: 60, top: 154 } },
  { pill: 'at the right edge', x: 350, y: 100, place: { left: 132, top: 154 } },
  { pill: 'near the bottom', x: 60, y: 700, place: { left: 60, top: 456 } },
  { pill: 'with large texts', x: 60, y: 100, fontScale: 1.5, place: { left: 57, width: 325 } },
])('the menu of a pill $pill stays inside the window', ({ x, y, fontScale, place }) => {
  const anchor = { x, y, width: 80, height: 44 };
  expect(menuPlaceFor(anchor, 8, { width: 390, height: 844 }, fontScale)).toMatchObject(place);
});
