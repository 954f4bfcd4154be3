import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { nodeDevice } from '../../tests/nodeDevice';
import { provideDevice } from '../platform/device';

const FILE = '/files/Library/Caches/TolvoFieldHand.jsonl';

const dismiss = vi.fn();
const keyboard = { dismiss } as never;
let phone: ReturnType<typeof nodeDevice>;
let probe: typeof import('./fieldProbe');

beforeEach(async () => {
  vi.useFakeTimers();
  vi.resetModules();
  const { provideDevice: provide } = await import('../platform/device');
  phone = nodeDevice({ keyboard });
  for (const give of [provideDevice, provide]) give(phone);
  probe = await import('./fieldProbe');
});
afterEach(() => vi.useRealTimers());

const written = () =>
  phone.files.texts
    .get(FILE)
    ?.trimEnd()
    .split('\n')
    .map((line) => JSON.parse(line));

test('off it keeps nothing; on it holds the newest entries and writes them after a pause', async () => {
  probe.noteFieldHand('change', { text: 'unseen' });
  await vi.advanceTimersByTimeAsync(1000);
  expect(written()).toBeUndefined();

  probe.startFieldProbe();
  probe.noteFieldHand('focus', { pill: 'dock', tag: null });
  await vi.advanceTimersByTimeAsync(600);
  expect(written()).toBeUndefined();
  for (let index = 0; index < 900; index++) probe.noteFieldHand('change', { index });
  await vi.advanceTimersByTimeAsync(100);
  expect(written()).toHaveLength(900);
  expect(written()?.[0]).toMatchObject({ e: 'change', index: 0 });
  expect(Object.keys(written()![0])).toEqual(['at', 'e', 'index']);
});

test('a dismissal of the keyboard is noted once, with who asked for it', async () => {
  probe.startFieldProbe();
  probe.startFieldProbe();
  function closeTheSheet() {
    phone.keyboard!.dismiss();
  }
  closeTheSheet();
  await vi.advanceTimersByTimeAsync(700);
  expect(dismiss).toHaveBeenCalledOnce();
  expect(written()).toMatchObject([{ e: 'dismiss', by: expect.stringMatching(/^at closeTheSheet/) }]);
});
