import type { PreviewTouches } from './gestures';

interface Point {
  x: number;
  y: number;
}

const TAP_TRAVEL = 10;
const TAP_MS = 300;

const distance = (a: Point, b: Point) => Math.hypot(a.x - b.x, a.y - b.y);

/** Reports taps and pinches on the element until the returned function is called. */
export function watchTouches(element: HTMLElement, touches: Required<PreviewTouches>): () => void {
  const fingers = new Map<number, Point>();
  let down: (Point & { time: number }) | null = null;
  let spread = 0;
  const measure = () => distance(...([...fingers.values()] as [Point, Point]));

  const begin = (event: PointerEvent) => {
    fingers.set(event.pointerId, { x: event.clientX, y: event.clientY });
    down = fingers.size === 1 ? { x: event.clientX, y: event.clientY, time: event.timeStamp } : null;
    if (fingers.size !== 2) return;
    spread = measure();
    touches.pinchStart();
  };
  const move = (event: PointerEvent) => {
    if (!fingers.has(event.pointerId)) return;
    fingers.set(event.pointerId, { x: event.clientX, y: event.clientY });
    if (fingers.size === 2 && spread > 0) touches.pinch(measure() / spread);
  };
  const end = (event: PointerEvent) => {
    const place = { x: event.clientX, y: event.clientY };
    const isTap = down && event.timeStamp - down.time < TAP_MS && distance(down, place) < TAP_TRAVEL;
    fingers.delete(event.pointerId);
    if (isTap && event.type === 'pointerup') touches.tap(place.x, place.y);
    down = null;
  };

  const stop = new AbortController();
  const { signal } = stop;
  element.addEventListener('pointerdown', begin, { signal });
  element.addEventListener('pointermove', move, { signal });
  element.addEventListener('pointerup', end, { signal });
  element.addEventListener('pointercancel', end, { signal });
  return () => stop.abort();
}
