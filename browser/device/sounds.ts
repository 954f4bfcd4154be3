import { whenStill } from '../../src/lib/idle';
import type { Sounds } from '../../src/platform/system';
import { setAudioCategory } from './audioSession';

const SAMPLE_RATE = 44_100;
const OPEN_AFTER_MS = 1000;
/**
 * The audio output is suspended this long after a sound. As waking it takes a moment, this is longer than the pause
 * between two tasks ticked in a row.
 */
const REST_AFTER_MS = 10_000;

let output: AudioContext | null = null;
let resting: ReturnType<typeof setTimeout> | undefined;

function openOutput(): AudioContext {
  output ??= new AudioContext();
  return output;
}

/** Suspends the audio output. While it runs, it keeps the phone's audio awake, even in silence. */
const rest = () => void output?.suspend().catch(() => {});

async function wakeOutput(): Promise<AudioContext> {
  // Opening the output takes several frames, so the effect of the user's tap is drawn first.
  if (!output) await new Promise((resolve) => setTimeout(resolve, 50));
  const context = openOutput();
  if (context.state !== 'running') await context.resume();
  return context;
}

function startSample(context: AudioContext, buffer: AudioBuffer): AudioBufferSourceNode {
  const source = new AudioBufferSourceNode(context, { buffer });
  source.connect(context.destination);
  source.start();
  clearTimeout(resting);
  resting = setTimeout(rest, REST_AFTER_MS);
  return source;
}

/** A shutter opens and closes: two clicks, each a noise that fades at once. */
const SHUTTER_CLICKS = [
  { at: 0, loudness: 0.25 },
  { at: 0.07, loudness: 0.4 },
];
const CLICK_FADE_SECONDS = 0.004;

export async function playShutter(): Promise<void> {
  const context = await wakeOutput();
  const sample = new AudioBuffer({ length: SAMPLE_RATE / 8, sampleRate: SAMPLE_RATE });
  const wave = sample.getChannelData(0);
  for (const { at, loudness } of SHUTTER_CLICKS) {
    const start = Math.round(at * SAMPLE_RATE);
    for (let step = start; step < wave.length; step++) {
      const fade = Math.exp((start - step) / SAMPLE_RATE / CLICK_FADE_SECONDS);
      wave[step] += (Math.random() * 2 - 1) * loudness * fade;
    }
  }
  startSample(context, sample);
}

/** After a phone call, an iPhone's output can stay silent although its state is "running". So it is replaced. */
function renewOutput(): void {
  if (document.visibilityState === 'hidden' || !output) return;
  const former = output;
  output = null;
  // The former output is closed later, so that a sound still playing on it is heard to its end.
  setTimeout(() => void former.close(), REST_AFTER_MS);
}

export function createSounds(): Sounds {
  const samples = new Map<string, AudioBuffer>();
  const playing = new Map<string, AudioBufferSourceNode>();
  document.addEventListener('visibilitychange', renewOutput);

  return {
    setAmbientCategory: async () => setAudioCategory(),
    load: async (key, fileName) => {
      const response = await fetch(`/sounds/${fileName}`);
      if (!response.ok) throw new Error(`${fileName}: status ${response.status}`);
      // Unlike an `AudioContext`, an `OfflineAudioContext` may be created before the user has touched the page.
      const decoder = new OfflineAudioContext(1, 1, SAMPLE_RATE);
      samples.set(key, await decoder.decodeAudioData(await response.arrayBuffer()));
      // Opening the output takes several frames, so it is done ahead. The output stays suspended until the first sound.
      const openAhead = () => {
        if (output) return;
        openOutput();
        rest();
      };
      whenStill(openAhead, { after: OPEN_AFTER_MS });
    },
    play: async (key) => {
      const sample = samples.get(key);
      // Until the user's first tap or key, the browser keeps every page silent.
      if (!sample || navigator.userActivation?.hasBeenActive === false) return;
      const context = await wakeOutput();
      playing.get(key)?.stop();
      playing.set(key, startSample(context, sample));
    },
  };
}
