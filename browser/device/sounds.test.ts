import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createSounds } from './sounds';

const page = Object.assign(new EventTarget(), { visibilityState: 'visible' });
const show = (state: 'hidden' | 'visible') => {
  page.visibilityState = state;
  page.dispatchEvent(new Event('visibilitychange'));
};

/** All outputs opened so far. A phone call silences those that are open. */
let outputs: Output[] = [];

class Output {
  state = 'running';
  isSilenced = false;
  constructor() {
    outputs.push(this);
  }
  suspend = async () => void (this.state = 'suspended');
  resume = async () => void (this.state = 'running');
  close = async () => void (this.state = 'closed');
}

let heard = 0;

class Source {
  constructor(private output: Output) {}
  connect() {}
  stop() {}
  start() {
    if (!this.output.isSilenced && this.output.state === 'running') heard++;
  }
}

beforeEach(() => {
  vi.useFakeTimers();
  outputs = [];
  heard = 0;
  vi.stubGlobal('document', page);
  vi.stubGlobal('navigator', {});
  vi.stubGlobal('fetch', async () => new Response(''));
  vi.stubGlobal(
    'OfflineAudioContext',
    class {
      decodeAudioData = async () => ({});
    },
  );
  vi.stubGlobal('AudioContext', Output);
  vi.stubGlobal('AudioBufferSourceNode', Source);
});

afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

test('after a call sounds are heard again, and one that still plays is not cut off', async () => {
  const sounds = createSounds();
  show('hidden');
  show('visible');
  expect(outputs).toEqual([]);

  await sounds.load('tick', 'tick.mp3');
  const play = async () => {
    const played = sounds.play('tick');
    await vi.advanceTimersByTimeAsync(100);
    await played;
  };
  await play();
  show('hidden');
  for (const output of outputs) output.isSilenced = true;
  show('visible');
  expect(outputs.map(({ state }) => state)).toEqual(['running']);
  await play();
  expect(heard).toBe(2);

  await vi.advanceTimersByTimeAsync(60_000);
  expect(outputs.map(({ state }) => state)).toEqual(['closed', 'suspended']);
});
