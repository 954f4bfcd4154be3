import type { View } from 'react-native';
import type { Subscription } from './subscription';

// A list that draws thousands of rows in one view handles its touches itself, as a native view does: it gets every
// touch before the views around it, and can keep one from them.

export interface SurfaceTouch {
  /** Tells apart the fingers that are down. */
  finger: number;
  /** Points from the view's top left corner. */
  x: number;
  y: number;
  /** The same point in the window. */
  windowX: number;
  windowY: number;
  /** The view's width. */
  width: number;
  /** Milliseconds; only differences mean something. */
  time: number;
}

/** A view with a native identifier under the finger; its box is in window coordinates. */
export interface TouchedPart {
  id: string;
  x: number;
  y: number;
  width: number;
  height: number;
}

export interface SurfaceHandlers {
  /** `parts` runs from the innermost one outwards. */
  onDown(touch: SurfaceTouch, parts: TouchedPart[]): void;
  onMove(touch: SurfaceTouch): void;
  onUp(touch: SurfaceTouch): void;
  /** The scroll view or another gesture took the finger. */
  onCancel(): void;
  /** A part was pressed without a finger: by a key or a screen reader. */
  onActivate(parts: TouchedPart[]): void;
  /** A key was held on a part, which stands for a long press. */
  onActivateHeld(parts: TouchedPart[]): void;
  /** The page was laid out, it scrolled, or the view or the visible part changed its size. */
  onScroll(): void;
}

export interface SurfaceScroll {
  offset: number;
  /** The largest offset. */
  range: number;
  /** The height of the visible part. */
  viewport: number;
  /** From the top of the scrolled content to the top of the view. */
  top: number;
}

export interface Surface extends Subscription {
  /** The state of the nearest scroll view around the view; null without one. */
  scroll(): SurfaceScroll | null;
  scrollTo(offset: number, animated: boolean): void;
  /** Keeps the finger that is down: from now on it neither scrolls nor reaches the gestures around the view. */
  holdTouch(): void;
}

export interface ListSurfaces {
  attach(view: View, handlers: SurfaceHandlers): Surface;
}
