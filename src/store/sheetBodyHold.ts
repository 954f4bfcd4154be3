// Keeps the action sheet's content unchanged while an edit starts or ends, until the keyboard has stopped moving.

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

/** Ends the hold without calling the callback. */
export function dropSheetBodyHold(): void {
  held = false;
}

export function sheetBodyHeld(): boolean {
  return held;
}

/** There is only one callback at a time. The returned function removes it, unless another has replaced it. */
export function onSheetBodyRelease(callback: () => void): () => void {
  released = callback;
  return () => {
    if (released === callback) released = null;
  };
}
