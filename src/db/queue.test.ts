import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { openTestDatabase, type TestDatabase } from '../../tests/testDatabase';
import {
  acceptWrites,
  submitWrite,
  submitWriter,
  whenWritesSettled,
  withDbTransaction,
  withTolvoLock,
  withWipeTransaction,
} from './queue';

let db: TestDatabase;
beforeEach(async () => {
  vi.spyOn(console, 'info').mockImplementation(() => {});
  db = await openTestDatabase();
});
afterEach(() => {
  acceptWrites();
  vi.restoreAllMocks();
});

const write = (key: string) => submitWrite('INSERT INTO feed_meta (key) VALUES (?)', [key]);
const keys = async () => (await db.rows('SELECT key FROM feed_meta ORDER BY rowid')).map(({ key }) => key);
const later = () => new Promise((done) => setTimeout(done));

test('entries run one after another, also behind one that fails', async () => {
  const steps: string[] = [];
  const entry = (name: string, fails = false) =>
    withTolvoLock(async () => {
      steps.push(`${name} begins`);
      await later();
      steps.push(`${name} ends`);
      if (fails) throw new Error(name);
    });
  const outcomes = await Promise.allSettled([entry('a'), entry('b', true), entry('c')]);

  expect(steps).toEqual(['a begins', 'a ends', 'b begins', 'b ends', 'c begins', 'c ends']);
  expect(outcomes.map(({ status }) => status)).toEqual(['fulfilled', 'rejected', 'fulfilled']);
});

test("a failed transaction takes its own rows back and none of the user's", async () => {
  const transaction = withDbTransaction(async () => {
    await db.run("INSERT INTO feed_meta (key) VALUES ('pulled')");
    await later();
    throw new Error('damaged page');
  });
  await Promise.resolve();
  const edits = [write('first'), write('second')];

  await expect(transaction).rejects.toThrow('damaged page');
  await Promise.all(edits);
  expect(await keys()).toEqual(['first', 'second']);
});

test('a transaction waits for a writer of several statements', async () => {
  const writer = submitWriter(async () => {
    await db.run("INSERT INTO feed_meta (key) VALUES ('row')");
    await later();
    await db.run("INSERT INTO feed_meta (key) VALUES ('entry')");
  });
  const transaction = withDbTransaction(async () => {
    throw new Error('no');
  });

  await expect(transaction).rejects.toThrow('no');
  await writer;
  expect(await keys()).toEqual(['row', 'entry']);
});

test('the first failure reaches the caller even when the rollback fails too', async () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {});
  const transaction = withDbTransaction(async () => {
    await db.run('ROLLBACK');
    throw new Error('first');
  });
  await expect(transaction).rejects.toThrow('first');
  expect(warn).toHaveBeenCalledWith('[DatabaseUtils][withDbTransaction] rollback failed', expect.any(Error));
});

test('after a wipe the old writes are dropped until the store has been reloaded', async () => {
  const wipe = withWipeTransaction(later);
  await Promise.resolve();
  const during = write('during');
  await wipe;
  await during;

  // A write that is submitted before the store has been reloaded is dropped as well, even if it would only run
  // afterwards.
  const entry = withTolvoLock(later);
  await Promise.resolve();
  const behind = write('after');
  acceptWrites();
  await entry;
  await behind;
  await write('new user');

  expect(await keys()).toEqual(['new user']);
});

test('a wipe that fails drops nothing', async () => {
  const wipe = withWipeTransaction(async () => {
    await later();
    throw new Error('disk full');
  });
  await Promise.resolve();
  void write('edit');
  await expect(wipe).rejects.toThrow('disk full');
  await whenWritesSettled();
  expect(await keys()).toEqual(['edit']);
});
