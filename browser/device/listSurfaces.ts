import type { ListSurfaces, Surface, SurfaceHandlers, SurfaceTouch, TouchedPart } from '../../src/platform/listSurface';

function scrollerAround(view: HTMLElement): HTMLElement | null {
  for (let parent = view.parentElement; parent; parent = parent.parentElement) {
    if (/auto|scroll/.test(getComputedStyle(parent).overflowY)) return parent;
  }
  return null;
}

function partsUnder(target: EventTarget | null, view: HTMLElement): TouchedPart[] {
  const parts: TouchedPart[] = [];
  for (let element = target as HTMLElement | null; element && element !== view; element = element.parentElement) {
    if (!element.id) continue;
    const { x, y, width, height } = element.getBoundingClientRect();
    parts.push({ id: element.id, x, y, width, height });
  }
  return parts;
}

function attach(view: HTMLElement, handlers: SurfaceHandlers): Surface {
  const scroller = scrollerAround(view);
  const ending = new AbortController();
  const { signal } = ending;
  let pointer: number | null = null;
  let isHeld = false;

  const touchAt = (event: PointerEvent): SurfaceTouch => {
    const { x, y, width } = view.getBoundingClientRect();
    const { clientX, clientY, timeStamp: time } = event;
    return { x: clientX - x, y: clientY - y, windowX: clientX, windowY: clientY, width, time };
  };
  const letGo = () => {
    pointer = null;
    isHeld = false;
  };
  const cancel = (event: PointerEvent) => {
    if (event.pointerId !== pointer) return;
    letGo();
    handlers.onCancel();
  };

  const listen = <Type extends keyof HTMLElementEventMap>(
    type: Type,
    listener: (event: HTMLElementEventMap[Type]) => void,
  ) => view.addEventListener(type, listener, { signal, passive: false });

  listen('pointerdown', (event) => {
    // A second finger ends what the first had begun.
    if (pointer !== null) {
      if (event.pointerType === 'touch' && !isHeld) {
        letGo();
        handlers.onCancel();
      }
      return;
    }
    if (event.button !== 0 || !event.isPrimary) return;
    pointer = event.pointerId;
    handlers.onDown(touchAt(event), partsUnder(event.target, view));
  });
  listen('pointermove', (event) => {
    if (event.pointerId !== pointer) return;
    if (isHeld) event.stopPropagation();
    handlers.onMove(touchAt(event));
  });
  listen('pointerup', (event) => {
    if (event.pointerId !== pointer) return;
    letGo();
    handlers.onUp(touchAt(event));
  });
  listen('pointercancel', cancel);
  // The browser asks here whether the finger may scroll; once it does, nobody is asked again.
  listen('touchmove', (event) => {
    if (isHeld && event.cancelable) event.preventDefault();
  });
  listen('contextmenu', (event) => event.preventDefault());
  listen('dragstart', (event) => event.preventDefault());

  // A screen reader's press arrives as a click without a pointer.
  listen('click', (event) => {
    if (event.detail === 0) handlers.onActivate(partsUnder(event.target, view));
  });
  listen('keydown', (event) => {
    if (event.repeat || (event.key !== 'Enter' && event.key !== ' ')) return;
    event.preventDefault();
    handlers.onActivate(partsUnder(event.target, view));
  });

  scroller?.addEventListener('scroll', handlers.onScroll, { signal, passive: true });
  const resizes = new ResizeObserver(handlers.onScroll);
  if (scroller) resizes.observe(scroller);

  return {
    scroll: () =>
      scroller && {
        offset: scroller.scrollTop,
        range: scroller.scrollHeight - scroller.clientHeight,
        viewport: scroller.clientHeight,
        top: view.getBoundingClientRect().top - scroller.getBoundingClientRect().top + scroller.scrollTop,
      },
    scrollTo: (offset, animated) => scroller?.scrollTo({ top: offset, behavior: animated ? 'smooth' : 'instant' }),
    holdTouch: () => {
      if (pointer === null) return;
      isHeld = true;
      // The gestures around lose the finger, and it stays ours when the row under it is drawn anew.
      view.setPointerCapture(pointer);
    },
    remove: () => {
      ending.abort();
      resizes.disconnect();
    },
  };
}

export const listSurfaces: ListSurfaces = {
  attach: (view, handlers) => attach(view as unknown as HTMLElement, handlers),
};
