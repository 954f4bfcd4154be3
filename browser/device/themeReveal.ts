import type { RevealTheme } from '../../src/platform/themeReveal';
import './themeReveal.css';

/** Shows the new theme in a growing circle, over a still picture of the old one. */
export const revealTheme: RevealTheme = (change, { duration, origin }) => {
  if (!document.startViewTransition) {
    change();
    return;
  }
  const { x, y } = origin ?? { x: innerWidth / 2, y: innerHeight / 2 };
  const radius = Math.hypot(Math.max(x, innerWidth - x), Math.max(y, innerHeight - y));
  const reveal = document.startViewTransition(change);
  // Nothing can be pressed during a view transition, so the first touch ends it.
  const end = () => reveal.skipTransition();
  addEventListener('pointerdown', end, { capture: true, once: true });
  void reveal.finished.finally(() => removeEventListener('pointerdown', end, true));
  reveal.ready.then(
    () =>
      document.documentElement.animate(
        { clipPath: [`circle(0 at ${x}px ${y}px)`, `circle(${radius}px at ${x}px ${y}px)`] },
        { duration, easing: 'ease-in-out', pseudoElement: '::view-transition-new(root)' },
      ),
    // Another change of theme has ended this transition. The new theme is applied all the same.
    () => {},
  );
};
