import { whenStill } from '../../src/lib/idle';
import type { Sounds } from '../../src/platform/system';

const SAMPLE_RATE = 44_100;
const OPEN_AFTER_MS = 1000;
/** Longer than between two ticks in a row, since an output takes a moment to wake. */
const REST_AFTER_MS = 10_000;

/** Asks the system, where it can be asked, to let other audio play on. */
async function setAmbientCategory(): Promise<void> {
  const { audioSession } = navigator as { audioSession?: { type: string } };
  if (audioSession) audioSession.type = 'ambient';
}

export function createSounds(): Sounds {
  const samples = new Map<string, AudioBuffer>();
  const playing = new Map<string, AudioBufferSourceNode>();
  let output: AudioContext | null = null;
  let resting: ReturnType<typeof setTimeout> | undefined;
  const openOutput = () => {
    output ??= new AudioContext();
    return output;
  };
  /** An output that runs keeps the phone's audio awake, also in silence. */
  const rest = () => void output?.suspend().catch(() => {});

  return {
    setAmbientCategory,
    load: async (key, fileName) => {
      const response = await fetch(`/sounds/${fileName}`);
      if (!response.ok) throw new Error(`${fileName}: status ${response.status}`);
      // Unlike the one that plays, this context may be made before the user has touched the page.
      const decoder = new OfflineAudioContext(1, 1, SAMPLE_RATE);
      samples.set(key, await decoder.decodeAudioData(await response.arrayBuffer()));
      // Opening the output takes several frames, so it is done before the first sound. It starts with that.
      const openAhead = () => {
        if (output) return;
        openOutput();
        rest();
      };
      whenStill(openAhead, { after: OPEN_AFTER_MS });
    },
    play: async (key) => {
      const sample = samples.get(key);
      // Until the first gesture the browser keeps every page silent.
      if (!sample || navigator.userActivation?.hasBeenActive === false) return;
      // The user's own tap shows first.
      if (!output) await new Promise((resolve) => setTimeout(resolve, 50));
      const context = openOutput();
      if (context.state !== 'running') await context.resume();
      playing.get(key)?.stop();
      const source = new AudioBufferSourceNode(context, { buffer: sample });
      source.connect(context.destination);
      source.start();
      playing.set(key, source);
      clearTimeout(resting);
      resting = setTimeout(rest, REST_AFTER_MS);
    },
  };
}
