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

/** Lets the action sheet's content change again, without calling the callback of `onSheetBodyRelease`. */
export function dropSheetBodyHold(): void {
  held = false;
}

export function sheetBodyHeld(): boolean {
  return held;
}

/**
 * Sets the only callback for the moment when the action sheet's content may change again. The returned function removes
 * it, unless another one has replaced it.
 */
export function onSheetBodyRelease(callback: () => void): () => void {
  released = callback;
  return () => {
    if (released === callback) released = null;
  };
}
