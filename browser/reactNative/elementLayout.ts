import { type RefObject, useLayoutEffect } from 'react';

interface LayoutEvent {
  nativeEvent: { layout: { x: number; y: number; width: number; height: number }; target: Element };
  timeStamp: number;
}
type OnLayout = (event: LayoutEvent) => void;

const handlers = new WeakMap<Element, OnLayout>();

interface Place {
  left: number;
  top: number;
}
/** The places found so far: views that are measured together mostly have the same ancestors. */
type Places = Map<Element, Place>;

/** Where the layout puts an element on the page, before any transform. */
function placeOf(element: HTMLElement, known: Places): Place {
  const found = known.get(element);
  if (found) return found;
  const place = { left: element.offsetLeft, top: element.offsetTop };
  const parent = element.offsetParent;
  if (parent instanceof HTMLElement) {
    const outer = placeOf(parent, known);
    place.left += outer.left + parent.clientLeft - parent.scrollLeft;
    place.top += outer.top + parent.clientTop - parent.scrollTop;
  }
  known.set(element, place);
  return place;
}

function layoutOf(element: HTMLElement, known: Places): LayoutEvent['nativeEvent']['layout'] {
  const { offsetWidth: width, offsetHeight: height, offsetParent } = element;
  const parent = element.parentElement!;
  if (offsetParent === parent) {
    const x = element.offsetLeft + parent.clientLeft - parent.scrollLeft;
    return { x, y: element.offsetTop + parent.clientTop - parent.scrollTop, width, height };
  }
  // For a parent without a box of its own (`display: contents`), `placeOf` returns the page's corner.
  const { left, top } = placeOf(element, known);
  const outer = placeOf(parent, known);
  return { x: left - outer.left, y: top - outer.top, width, height };
}

/**
 * Reads all sizes right after the browser's layout, and only then reports them to the app. Otherwise the app's changes
 * for one view would force a new layout before the next view is read (layout thrashing).
 */
function sizesChanged(entries: ResizeObserverEntry[]): void {
  const known: Places = new Map();
  const changed = entries
    .map(({ target }) => target as HTMLElement)
    .filter((element) => element.isConnected && handlers.has(element))
    .map((target) => ({ layout: layoutOf(target, known), target }));
  if (!changed.length) return;
  setTimeout(() => {
    for (const nativeEvent of changed) {
      if (nativeEvent.target.isConnected) handlers.get(nativeEvent.target)?.({ nativeEvent, timeStamp: Date.now() });
    }
  }, 0);
}

const sizes = new ResizeObserver(sizesChanged);

/** Calls `onLayout` whenever the view's size changes. */
export default function useElementLayout(ref: RefObject<HTMLElement | null>, onLayout?: OnLayout | null): void {
  useLayoutEffect(() => {
    if (ref.current && onLayout) handlers.set(ref.current, onLayout);
    else if (ref.current) handlers.delete(ref.current);
  }, [ref, onLayout]);

  const listens = !!onLayout;
  useLayoutEffect(() => {
    const element = ref.current;
    if (!element || !listens) return;
    sizes.observe(element);
    return () => sizes.unobserve(element);
  }, [ref, listens]);
}
