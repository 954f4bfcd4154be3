// Scroll anchoring: rows that come or go above those in view would push them away, so the page scrolls along at once.

export interface ScrollHold {
  /** Moves the scrolled page, from where it stands; null while there is none. */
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
