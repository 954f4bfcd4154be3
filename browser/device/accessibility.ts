import type { Accessibility } from '../../src/platform/system';
import { Listeners } from './listeners';

/** The region stays empty this long, so that a screen reader speaks a repeated text again. */
const RENEWAL_MS = 50;

function createSpokenRegion(): HTMLElement {
  const region = document.createElement('div');
  region.setAttribute('aria-live', 'polite');
  region.style.cssText = 'position: fixed; width: 1px; height: 1px; overflow: hidden; clip-path: inset(50%)';
  document.body.append(region);
  return region;
}

export function createAccessibility(): Accessibility {
  const reducedMotion = matchMedia('(prefers-reduced-motion: reduce)');
  const changes = new Listeners<boolean>();
  reducedMotion.addEventListener('change', ({ matches }) => changes.tell(matches));
  const region = createSpokenRegion();
  return {
    reducesMotion: () => reducedMotion.matches,
    onReduceMotionChange: (callback) => changes.add(callback),
    announce: (text) => {
      region.textContent = '';
      setTimeout(() => {
        region.textContent = text;
      }, RENEWAL_MS);
    },
  };
}
