// Keeps the action sheet's body as it is across the start and end of an edit, until the keyboard has landed.

let held = false;
let released: (() => void) | null = null;

export function holdSheetBody(): void {
  held = true;
}

export function releaseSheetBody(): void {
  if (!held) return;
  held = false;
  released?.();
}

/** Ends the hold without telling anybody. */
export function dropSheetBodyHold(): void {
  held = false;
}

export function sheetBodyHeld(): boolean {
  return held;
}

/** One callback at a time; the returned function clears it only while it is still this one. */
export function onSheetBodyRelease(callback: () => void): () => void {
  released = callback;
  return () => {
    if (released === callback) released = null;
  };
}
