import type { Page } from 'playwright-core';

/**
 * What of the screen in front cannot be read or pressed, also after scrolling to it: texts that are cut, and controls that
 * something covers or that no scrolling brings above `bottom`, where the keyboard begins.
 */
export const outOfSight = (page: Page, bottom: number): Promise<string[]> =>
  page.evaluate(async (end) => {
    const CONTROLS = 'button, a, input, textarea, [role=button], [role=checkbox], [role=switch], [role=radio], [role=tab]';
    const isShown = (element: Element) =>
      element.checkVisibility({ visibilityProperty: true, opacityProperty: true }) &&
      !element.closest('[aria-hidden="true"], [inert], #spoken');
    const hasText = ({ childNodes }: Element) =>
      [...childNodes].some(({ nodeType, textContent }) => nodeType === Node.TEXT_NODE && textContent?.trim());
    const nameOf = (element: Element) =>
      (element.getAttribute('aria-label') || element.textContent?.trim() || element.getAttribute('placeholder') || '?').slice(0, 60);

    const scrollersOf = (element: Element) => {
      const found: Element[] = [];
      for (let above = element.parentElement; above; above = above.parentElement) {
        const { overflowX, overflowY } = getComputedStyle(above);
        if (/auto|scroll/.test(overflowX + overflowY)) found.push(above);
      }
      return found;
    };
    /** As a finger would, so only where something scrolls, and to the middle of what can be seen of it. */
    const bringIntoSight = async (element: Element) => {
      let hasMoved = false;
      for (const scroller of scrollersOf(element)) {
        const frame = scroller.getBoundingClientRect();
        const place = element.getBoundingClientRect();
        const { overflowX, overflowY } = getComputedStyle(scroller);
        const before = [scroller.scrollLeft, scroller.scrollTop];
        const middle = (Math.max(frame.top, 0) + Math.min(frame.bottom, end)) / 2;
        if (/auto|scroll/.test(overflowY) && (place.top < frame.top || place.bottom > Math.min(frame.bottom, end)))
          scroller.scrollTop += place.top + place.height / 2 - middle;
        if (/auto|scroll/.test(overflowX) && (place.left < frame.left || place.right > frame.right))
          scroller.scrollLeft += place.left + place.width / 2 - frame.left - frame.width / 2;
        hasMoved ||= before[0] !== scroller.scrollLeft || before[1] !== scroller.scrollTop;
      }
      // What follows the scrolling, such as a header, has its place by then.
      if (hasMoved) for (let frame = 0; frame < 3; frame++) await new Promise(requestAnimationFrame);
    };

    const faultOf = (element: Element): string | null => {
      const { left, top, right, bottom: foot, width, height } = element.getBoundingClientRect();
      if (!width || !height) return null;
      if (left < -0.5 || right > innerWidth + 0.5) return 'beside the screen';
      if (top < -0.5 || foot > end + 0.5) return 'out of reach';
      const { scrollWidth, clientWidth, scrollHeight, clientHeight } = element;
      const { overflow, textOverflow } = getComputedStyle(element);
      const clips = overflow !== 'visible' || textOverflow === 'ellipsis';
      if (hasText(element) && clips && clientWidth && (scrollWidth > clientWidth || scrollHeight > clientHeight + 1)) return 'cut';
      const covers = [0.2, 0.5, 0.8]
        .map((part) => document.elementFromPoint(left + width * part, top + height * part))
        .find((hit) => !hit || !(element.contains(hit) || hit.contains(element)));
      return covers === undefined ? null : `covered by "${covers ? nameOf(covers) : 'nothing'}"`;
    };

    const dialogs = [...document.querySelectorAll('[role=dialog], [role=menu]')].filter(isShown);
    const front = dialogs.at(-1) ?? document.querySelector('#app')!;
    const faults: string[] = [];
    for (const element of [...front.querySelectorAll('*')].filter(
      (part) => isShown(part) && (part.matches(CONTROLS) || hasText(part)),
    )) {
      await bringIntoSight(element);
      const fault = faultOf(element);
      if (fault) faults.push(`"${nameOf(element)}" ${fault}`);
    }
    return [...new Set(faults)];
  }, bottom);
