// Scroll anchoring: rows that come or go above those in view would push them away, so the page scrolls along at once.

export interface ScrollHold {
  /** Scrolls the page. `next` gets the current scroll offset and returns the new one. Null while there is no page. */
  setAnchorY: ((next: (top: number) => number) => void) | null;
  shiftBy(distance: number): void;
}

export function makeScrollHold(): ScrollHold {
  const hold: ScrollHold = {
    setAnchorY: null,
    shiftBy(distance) {
      if (distance) hold.setAnchorY?.((top) => top + distance);
    },
  };
  return hold;
}
