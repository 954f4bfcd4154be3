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
    // Without an answer the version stays 0: notes cannot be edited, and nothing is lost.
  }
  return settled;
}

/** What the format bar offers besides text marks. */
export function noteEditorExtras() {
  return { codeBlock: true, inserts: true };
}
