import { device } from '../platform/device';

/** The native editor's whole line model; version 1 is an older one that loses some shapes, 0 none at all. */
export const NOTE_LINES_CONTRACT = 2;

let settled: number | null = null;

/** The version that the native part speaks, asked once: an update of it takes effect with the next process. */
export function noteEditorContract(): number {
  if (settled !== null) return settled;
  settled = 0;
  try {
    const version = Number(device().events?.getNoteEditorContract?.());
    if (Number.isInteger(version) && version > 0) settled = version;
  } catch {
    // Without an answer bodies are not edited, which loses nothing.
  }
  return settled;
}

/** What the format bar may offer beside the marks. */
export function noteEditorExtras() {
  return { codeBlock: true, inserts: true };
}
