// Screens and sheets slide to their places. What lies under a finger meanwhile is not what the finger means.

const SCREEN = '[data-screen]';
/** Lies over a place while something is on its way there. */
const COVER = '[data-awaiting]';
/** So close to its place, a screen is pressed where it is seen. */
const NEAR = 8;

/** On a screen that is being covered, or slides away. It takes no touch any more (see page.css). */
export const isLeft = (target: Element) => !!target.closest('[data-left]');

/** Something else will lie here once everything is at its place. */
export function isPassing(target: Element): boolean {
  const place = target.closest(SCREEN)?.getBoundingClientRect();
  const isAside = !!place && Math.hypot(place.left, place.top) > NEAR;
  // Around the screens there is nothing to press.
  return isAside || isLeft(target) || !!target.closest(COVER) || !!target.querySelector(SCREEN);
}
