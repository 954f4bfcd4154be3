import { beforeEach, expect, test, vi } from 'vitest';
import { openTestDatabase, type TestDatabase } from '../../tests/testDatabase';
import { newId } from '../lib/ids';
import { joinAccountPresets } from './accountPresets';
import { logChange } from './changeLog';
import { shareConnection } from './connection';
import { getPendingChanges } from './pendingChanges';
import { applyRemoteChange } from './remoteMerge';

let phone: TestDatabase;
let tablet: TestDatabase;

beforeEach(async () => {
  vi.spyOn(console, 'info').mockImplementation(() => {});
  [phone, tablet] = [await openTestDatabase(), await openTestDatabase()];
  return () => vi.restoreAllMocks();
});

const presetsOf = (db: TestDatabase) =>
  db.rows('SELECT id, text, sortKey FROM schedule_options WHERE deletedAt IS NULL ORDER BY sortKey, text');
const nineOf = async (db: TestDatabase) => (await presetsOf(db)).filter(({ text }) => text === '9 AM');

async function join(db: TestDatabase): Promise<boolean> {
  shareConnection(db);
  return joinAccountPresets('anna');
}

/** Sends all pending changes of one phone to the other. */
async function tell(from: TestDatabase, to: TestDatabase): Promise<void> {
  shareConnection(from);
  const changes = await getPendingChanges();
  await from.run('UPDATE change_log SET synced = 1');
  shareConnection(to);
  for (const change of changes) await applyRemoteChange(change);
}

test('two phones of an account have the same seven presets, and join them once', async () => {
  const began = (await phone.rows('SELECT id FROM schedule_options ORDER BY id')).map(({ id }) => id);
  const [task] = await phone.rows("SELECT id FROM schedule_options WHERE text = '9 AM'");
  await phone.run("INSERT INTO tasks (id, text, scheduleOptionId) VALUES ('t', 'Call', ?)", [task.id]);
  expect([await join(phone), await join(tablet)]).toEqual([true, true]);

  expect(await presetsOf(phone)).toHaveLength(7);
  expect(await presetsOf(tablet)).toEqual(await presetsOf(phone));
  expect((await phone.rows('SELECT scheduleOptionId FROM tasks'))[0].scheduleOptionId).toBe(
    (await nineOf(phone))[0].id,
  );
  shareConnection(phone);
  const pending = await getPendingChanges();
  expect(pending.filter(({ operation }) => operation === 'insert')).toHaveLength(7);
  // An earlier sign-in may have sent the phone's default presets to the account, so their deletes are pushed as well.
  const deleted = pending.filter(({ operation }) => operation === 'delete').map(({ entityId }) => entityId);
  expect(deleted.sort()).toEqual(began);
  expect(await join(phone)).toBe(false);
});

test('an account with doubles keeps one of each, in the place that the user gave it, and every one the user made', async () => {
  // On the tablet, the user has moved the "9 AM" preset. The phone has received that preset and still has a "9 AM" of
  // its own.
  const [moved] = await tablet.rows("SELECT * FROM schedule_options WHERE text = '9 AM'");
  const place = { sortKey: 'Zz', sortKeyUpdatedAt: '2099-01-01T00:00:00.000Z' };
  await tablet.run('UPDATE schedule_options SET sortKey = ?, sortKeyUpdatedAt = ? WHERE id = ?', [
    place.sortKey,
    place.sortKeyUpdatedAt,
    moved.id,
  ]);
  await phone.insert('schedule_options', { ...moved, ...place });
  const own = { id: 'own', text: '9 AM', type: 'atTime', time: '09:05', sortKey: 'b0' };
  for (const db of [phone, tablet]) await db.insert('schedule_options', own);

  await join(phone);
  await tell(phone, tablet);
  await join(tablet);
  await tell(tablet, phone);

  expect(await presetsOf(phone)).toHaveLength(8);
  expect(await nineOf(phone)).toMatchObject([{ sortKey: 'Zz' }, { id: 'own' }]);
  expect(await presetsOf(tablet)).toEqual(await presetsOf(phone));
});

test('what the user made, renamed or deleted before signing up is so on the next phone too', async () => {
  shareConnection(phone);
  const [nine, noon] = ['9 AM', '12 PM'].map((text) =>
    phone.rows(`SELECT id FROM schedule_options WHERE text = '${text}'`),
  );
  const ids = (await Promise.all([nine, noon])).map(([{ id }]) => id);
  await phone.run('UPDATE schedule_options SET deletedAt = ? WHERE id = ?', ['2026-03-10T08:00:00.000Z', ids[0]]);
  await logChange('schedule_option', ids[0], 'delete');
  await phone.run("UPDATE schedule_options SET text = 'Lunch' WHERE id = ?", [ids[1]]);
  await logChange('schedule_option', ids[1], 'update', { text: 'Lunch', type: 'atTime', time: '12:00' });
  const own = {
    id: newId(),
    text: '5 PM',
    type: 'atTime',
    time: '17:00',
    sortKey: 'b0',
    sortKeyUpdatedAt: '2026-03-10',
  };
  await phone.insert('schedule_options', own);
  await logChange('schedule_option', own.id, 'insert', own);

  await join(phone);
  const deleted = (await getPendingChanges())
    .filter(({ operation }) => operation === 'delete')
    .map(({ entityId }) => entityId);
  await tell(phone, tablet);
  await join(tablet);
  const brought = (await getPendingChanges())
    .filter(({ operation }) => operation === 'insert')
    .map(({ entityId }) => entityId);
  // The tablet still adds the two presets that the phone's user has deleted or renamed. The phone has sent deletes for
  // the same ids, so the account keeps both deleted.
  expect(brought).toHaveLength(2);
  for (const id of brought) expect(deleted).toContain(id);
  expect((await presetsOf(phone)).map(({ text }) => text).sort()).toEqual(
    ['5 PM', '8 PM', 'In 15min', 'In 1h', 'In 3h', 'Lunch'].sort(),
  );
});
