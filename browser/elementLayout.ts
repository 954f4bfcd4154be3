import { type RefObject, useLayoutEffect } from 'react';

interface LayoutEvent {
  nativeEvent: { layout: { x: number; y: number; width: number; height: number }; target: Element };
  timeStamp: number;
}
type OnLayout = (event: LayoutEvent) => void;

const handlers = new WeakMap<Element, OnLayout>();

/** Where the layout puts an element on the page, before any transform. */
function placeOf(element: HTMLElement): { left: number; top: number } {
  let { offsetLeft: left, offsetTop: top } = element;
  for (let parent = element.offsetParent; parent instanceof HTMLElement; parent = parent.offsetParent) {
    left += parent.offsetLeft + parent.clientLeft - parent.scrollLeft;
    top += parent.offsetTop + parent.clientTop - parent.scrollTop;
  }
  return { left, top };
}

function layoutOf(element: HTMLElement): LayoutEvent['nativeEvent']['layout'] {
  const { offsetWidth: width, offsetHeight: height, offsetParent } = element;
  const parent = element.parentElement!;
  if (offsetParent === parent) {
    const x = element.offsetLeft + parent.clientLeft - parent.scrollLeft;
    return { x, y: element.offsetTop + parent.clientTop - parent.scrollTop, width, height };
  }
  // What wraps an element without a box of its own lies at the page's corner.
  const { left, top } = placeOf(element);
  const outer = placeOf(parent);
  return { x: left - outer.left, y: top - outer.top, width, height };
}

/**
 * All sizes are read while the browser has just laid out the page, and the app hears of them in one go: what it changes
 * for one view would have the page laid out anew for the next.
 */
function sizesChanged(entries: ResizeObserverEntry[]): void {
  const changed = entries
    .map(({ target }) => target as HTMLElement)
    .filter((element) => element.isConnected && handlers.has(element))
    .map((target) => ({ layout: layoutOf(target), target }));
  if (!changed.length) return;
  setTimeout(() => {
    for (const nativeEvent of changed) {
      if (nativeEvent.target.isConnected) handlers.get(nativeEvent.target)?.({ nativeEvent, timeStamp: Date.now() });
    }
  }, 0);
}

const sizes = new ResizeObserver(sizesChanged);

/** Tells a view of each change of its size. */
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
