import { beforeEach, expect, test } from 'vitest';
import { openTestDatabase, type TestDatabase } from '../../tests/testDatabase';
import {
  DBSetListUserPrefs,
  dropListUserPrefFields,
  getDirtyListUserPrefs,
  markListUserPrefPushed,
  mergeFetchedListUserPrefs,
  readListUserPrefs,
} from './listUserPrefs';
import { acceptWrites } from './queue';
import { clearLocalDataOnLogout } from './wipe';

let db: TestDatabase;
beforeEach(async () => {
  db = await openTestDatabase();
});

const NONE = { sortKey: null, color: null, hiddenFromAll: null, sortMode: null };

test('a chosen "no" and a removed value both wait for their push', async () => {
  await DBSetListUserPrefs('l', { hiddenFromAll: false, color: null });
  expect(await getDirtyListUserPrefs()).toEqual([{ listId: 'l', patch: { color: null, hiddenFromAll: false } }]);
  expect(await readListUserPrefs()).toEqual({ l: { ...NONE, hiddenFromAll: false } });
});

test('a value changed during its push goes out again; the rest is settled', async () => {
  await DBSetListUserPrefs('l', { color: '#111111', sortMode: 'created' });
  const [{ patch }] = await getDirtyListUserPrefs();
  await DBSetListUserPrefs('l', { color: '#222222' });

  await markListUserPrefPushed('l', patch);

  expect(await getDirtyListUserPrefs()).toEqual([{ listId: 'l', patch: { color: '#222222' } }]);
});

test('a refused value is taken back, and with it a row that holds nothing else', async () => {
  await DBSetListUserPrefs('l', { color: '#111111', hiddenFromAll: true });
  await dropListUserPrefFields('l', { color: '#111111', hiddenFromAll: true });
  expect(await db.rows('SELECT * FROM list_user_prefs')).toEqual([]);
});

test('fetched values replace the clean ones of their field only', async () => {
  await db.insert('list_user_prefs', { listId: 'clean', color: '#111111', sortMode: 'created' });
  await db.insert('list_user_prefs', { listId: 'gone', color: '#111111' });
  await DBSetListUserPrefs('dirty', { color: '#333333' });

  const merged = await mergeFetchedListUserPrefs({
    fields: ['color'],
    prefs: { fetched: { color: '#444444' }, dirty: { color: '#555555' }, none: { color: null } },
  });

  expect(merged).toEqual({
    clean: { ...NONE, sortMode: 'created' },
    dirty: { ...NONE, color: '#333333' },
    fetched: { ...NONE, color: '#444444' },
  });
});

test('what a sign-out was ahead of brings nothing of the old account', async () => {
  const wipe = clearLocalDataOnLogout();
  const merge = mergeFetchedListUserPrefs({ fields: ['color'], prefs: { theirs: { color: '#444444' } } });
  await Promise.all([wipe, merge]);
  acceptWrites();
  expect(await db.rows('SELECT * FROM list_user_prefs')).toEqual([]);
});
