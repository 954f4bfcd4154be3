// Scroll anchoring: when rows are added or removed above the visible part of a page, the page scrolls by their height.
// So the visible rows stay in place on the screen.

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
