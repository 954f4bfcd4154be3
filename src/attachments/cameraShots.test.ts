import { expect, test, vi } from 'vitest';
import { finishInTurn, stageShots, withoutSlot, withSlot, withSlotFilled } from './cameraShots';

test('a slot is pending until it is filled, whatever its fields say', () => {
  const fields = { kind: 'image', width: 4, id: 'other', pending: false };
  const list = withSlot<any>(withSlot<any>([], 'a', fields), 'b', { kind: 'video' });
  expect(list).toEqual([
    { id: 'a', pending: true, kind: 'image', width: 4, height: null },
    { id: 'b', pending: true, kind: 'video', width: null, height: null },
  ]);
  expect(withSlotFilled(list, 'b', { height: 9 })?.map(({ pending, height }) => [pending, height])).toEqual([
    [true, null],
    [false, 9],
  ]);
  expect(withoutSlot(list, 'a')).toEqual([list[1]]);
  expect([withSlotFilled(list, 'gone', {}), withoutSlot(list, 'gone')]).toEqual([null, null]);
});

test('shots are staged in order, past a failure and past a listener that throws', async () => {
  const logged = vi.spyOn(console, 'error').mockImplementation(() => {});
  const told: string[] = [];
  const staged = await stageShots([1, 2, 3], {
    stage: async (shot) => {
      if (shot === 2) throw new Error('full');
      return `staged ${shot}`;
    },
    onStaged: (result) => {
      told.push(result);
      throw new Error('listener');
    },
    onFailed: (shot) => void told.push(`failed ${shot}`),
  });
  expect(staged).toEqual(['staged 1', 'staged 3']);
  expect(told).toEqual(['staged 1', 'failed 2', 'staged 3']);
  expect(logged).toHaveBeenCalledWith('[cameraShots] callback threw', expect.any(Error));
});

test('a second visit waits for all of the first, even when one fails', async () => {
  const log: string[] = [];
  const finish = async (item: string) => {
    log.push(`begin ${item}`);
    await new Promise((resolve) => setTimeout(resolve, 5));
    if (item === 'b') throw new Error('unreadable');
    return item;
  };
  const told = {
    finish,
    onReady: (item: string) => log.push(item),
    onFailed: (item: string) => log.push(`no ${item}`),
  };
  void finishInTurn(['a', 'b'], told);
  await finishInTurn(['c'], told);
  expect(log).toEqual(['begin a', 'a', 'begin b', 'no b', 'begin c', 'c']);
});
