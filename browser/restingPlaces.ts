// Screens and sheets slide to their places. What lies under a finger meanwhile is not what the finger means.

const SCREEN = '[data-screen]';
/** A sheet's panel tells how far below its highest place it comes to rest. */
const SHEET = '[data-rests-at]';
/** Lies where something has yet to come. */
const AWAITING = '[data-awaiting]';
/** Lies over what only crosses the place. */
const CROSSING = '[data-crossing]';
/** So close to its place, a layer is pressed where it is seen. */
const NEAR = 8;

/** On a screen that is being covered, or slides away: it still lies there, but a touch on it is for nobody. */
export const isLeft = (target: Element) => !!target.closest(SCREEN)?.closest('[aria-hidden="true"]');

/** Something else will lie here once everything is at its place. */
export function isPassing(target: Element): boolean {
  const place = target.closest(SCREEN)?.getBoundingClientRect();
  return (
    !!target.closest(`${AWAITING}, ${CROSSING}`) ||
    isLeft(target) ||
    (!!place && Math.hypot(place.left, place.top) > NEAR)
  );
}

/** The sheet or screen for which all others make way. */
export function newestLayer(): HTMLElement | undefined {
  const newest = (kind: string) =>
    [...document.querySelectorAll<HTMLElement>(kind)].filter((layer) => !layer.closest('[aria-hidden="true"]')).at(-1);
  return newest(SHEET) ?? newest(SCREEN);
}

/** How far a layer still is from its place. */
function wayOf(layer: HTMLElement): { left: number; top: number } {
  const { left, top } = layer.getBoundingClientRect();
  const { restsAt } = layer.dataset;
  const highest = document.body.clientHeight - layer.offsetHeight;
  return restsAt ? { left: 0, top: top - (highest + Number(restsAt)) } : { left, top };
}

export interface Aim {
  element: Element;
  /** Where the finger would have to be now. */
  x: number;
  y: number;
}

/** What lies at a place, topmost first, without what only crosses it or is about to leave. */
function partsAt(x: number, y: number): Element[] {
  const parts = document.elementsFromPoint(x, y);
  const crossing = parts.flatMap((part) => (part.matches(CROSSING) ? (part.parentElement ?? []) : []));
  return parts.filter((part) => !isLeft(part) && !crossing.some((view) => view.contains(part)));
}

/** What will lie at a place once everything has arrived; undefined until that has come into the window. */
export function restingAt({ clientX, clientY }: MouseEvent): Aim | undefined {
  const layer = newestLayer();
  const { left, top } = layer ? wayOf(layer) : { left: 0, top: 0 };
  const here = partsAt(clientX, clientY);
  if (!layer || Math.hypot(left, top) <= NEAR)
    return here[0]?.closest(AWAITING) ? undefined : { element: here[0], x: clientX, y: clientY };
  const [x, y] = [clientX + left, clientY + top];
  if (y < layer.getBoundingClientRect().top) {
    // Beside a sheet.
    const beside = here.find((part) => !part.closest(AWAITING));
    return beside && { element: beside, x: clientX, y: clientY };
  }
  const element = partsAt(x, y).find((part) => layer.contains(part));
  return element && { element, x, y };
}
