import { useSyncExternalStore } from 'react';
import { device } from '../platform/device';

// Records what the composer's fields and the keyboard do, for a developer who looks into a fault on a phone. Off until
// the debug menu turns it on; from then on it writes its entries to a file that is pulled from the device. None of it
// is shown or sent, and its own failures must never disturb the typing.

const MAX_ENTRIES = 900;
const FLUSH_DELAY_MS = 700;
const FILE_FOLDER = '/Library/Caches';
const MAX_CALLERS = 10;

let isOn = false;
let isFlushPending = false;
const listeners = new Set<() => void>();
const ring: object[] = [];

export const isFieldProbeOn = (): boolean => isOn;

async function flush(): Promise<void> {
  isFlushPending = false;
  try {
    const { getAppGroupPath, fsAttachmentsRoot, fsMkdirp, fsWriteFile } = device().utils;
    const root = getAppGroupPath() || fsAttachmentsRoot();
    if (!root) return;
    await fsMkdirp(root + FILE_FOLDER);
    const lines = ring.map((entry) => `${JSON.stringify(entry)}\n`);
    await fsWriteFile(`${root}${FILE_FOLDER}/TolvoFieldHand.jsonl`, lines.join(''));
  } catch {
    // A failed write loses nothing, since the next flush writes all entries again.
  }
}

/** Adds an entry to the probe's file, with the keys of `record` in the order given. */
export function noteFieldHand(kind: string, record: object): void {
  if (!isOn) return;
  ring.push({ at: Date.now(), e: kind, ...record });
  if (ring.length > MAX_ENTRIES) ring.shift();
  if (isFlushPending) return;
  isFlushPending = true;
  setTimeout(() => void flush(), FLUSH_DELAY_MS);
}

/** The call stack above the caller, innermost first. */
function callPath(): string {
  const frames = (new Error().stack ?? '').split('\n').slice(3, 3 + MAX_CALLERS);
  return frames.map((frame) => frame.trim().replace(/\s*\(https?:[^)]*\)/, '')).join(' < ');
}

function noteDismissals(): void {
  const { keyboard } = device();
  if (!keyboard) return;
  const { dismiss } = keyboard;
  keyboard.dismiss = (...given) => {
    noteFieldHand('dismiss', { by: callPath() });
    return dismiss.apply(keyboard, given);
  };
}

/** Turns the probe on; it stays on until the process ends. */
export function startFieldProbe(): void {
  if (isOn) return;
  isOn = true;
  try {
    noteDismissals();
  } catch {
    // If this fails, the file only lacks the calls that closed the keyboard.
  }
  for (const listener of [...listeners]) listener();
}

function subscribe(listener: () => void): () => void {
  listeners.add(listener);
  return () => listeners.delete(listener);
}

export const useFieldProbe = (): boolean => useSyncExternalStore(subscribe, isFieldProbeOn);
