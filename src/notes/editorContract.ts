import { device } from '../platform/device';

/** Version of the native editor that supports every kind of line. Version 1 loses some of them; 0 means no editor. */
export const NOTE_LINES_CONTRACT = 2;

let settled: number | null = null;

/** The installed native editor's version. Asked only once, as an app update takes effect with a new process. */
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
