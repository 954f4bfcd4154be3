import type { Page } from 'playwright-core';
import { atRest } from './browser';

// What moves goes straight where it rests, and nothing comes to leave at once.

/** Points by which a part may sway on its way, as those do that grow for a moment. */
const SWAY = 24;
/** Nobody can read what shows for less. */
const FLASH_MS = 200;

interface Way {
  name: string;
  /** Where its edges were in each frame in which it was seen in front. */
  places: Array<{ at: number; left: number; right: number; top: number; bottom: number }>;
  /** It has come and gone again, and nothing of that name has ever stayed. */
  isPassing: boolean;
}

/** A turning wheel shows for as long as the service takes. */
const PARTS = 'button, input, textarea, [role]:not([role="progressbar"])';

function follow(parts: string): void {
  const ways = new Map<Element, Omit<Way, 'isPassing'> & { seenAt: number }>();
  const stayed = new Set<string>();
  let began = 0;
  let now = 0;
  const nameOf = (part: Element) =>
    (part.ariaLabel || part.textContent || part.getAttribute('placeholder') || part.tagName).slice(0, 40);
  const look = (at: number) => {
    now = at;
    began ||= at;
    for (const part of document.querySelectorAll(parts)) {
      let way = ways.get(part);
      // What another screen covers makes way for it, and comes back.
      const isInFront = !part.closest('[aria-hidden="true"]');
      if (!way && !isInFront) continue;
      const { left, right, top, bottom, width, height } = part.getBoundingClientRect();
      const [x, y] = [left + width / 2, top + height / 2];
      const isOnScreen = width && height && x > 0 && y > 0 && x < innerWidth && y < document.body.clientHeight;
      if (!isOnScreen || !part.checkVisibility({ visibilityProperty: true, opacityProperty: true })) continue;
      if (!way) ways.set(part, (way = { name: nameOf(part), places: [], seenAt: at }));
      way.seenAt = at;
      if (isInFront) way.places.push({ at, left, right, top, bottom });
    }
    requestAnimationFrame(look);
  };
  requestAnimationFrame(look);
  const takeWays = (): Way[] => {
    const taken = [...ways.values()];
    ways.clear();
    for (const { name, seenAt } of taken) if (seenAt === now) stayed.add(name);
    const first = began;
    began = 0;
    return taken.map(({ name, places }) => ({ name, places, isPassing: places[0].at > first && !stayed.has(name) }));
  };
  Object.assign(globalThis, { takeWays });
}

/** How far something went the other way before it came where it rests, or left. */
function astray(places: number[]): number {
  const [start] = places;
  const end = places.at(-1)!;
  const before = Math.min(start, end) - Math.min(...places);
  const beyond = Math.max(...places) - Math.max(start, end);
  if (Math.abs(end - start) < SWAY) return Math.max(before, beyond);
  return end > start ? before : beyond;
}

function faultOf({ places, isPassing }: Way): string | null {
  // What only grows or shrinks at one end, as a field does beside its buttons, has not moved.
  const across = Math.min(astray(places.map(({ left }) => left)), astray(places.map(({ right }) => right)));
  const along = Math.min(astray(places.map(({ top }) => top)), astray(places.map(({ bottom }) => bottom)));
  const far = Math.max(across, along);
  if (far > SWAY) return `went ${Math.round(far)} points astray`;
  const shownMs = places.at(-1)!.at - places[0].at;
  return isPassing && shownMs < FLASH_MS ? `showed for ${Math.round(shownMs)} ms` : null;
}

/** Looks at every frame from now on. */
export const followParts = (page: Page): Promise<void> => page.evaluate(follow, PARTS);

/** What went astray or flashed since the last call, once all is at rest. */
export async function faultsSeen(page: Page, step: string): Promise<string[]> {
  await atRest(page, 300);
  const ways: Way[] = await page.evaluate(() => (globalThis as any).takeWays());
  return ways.flatMap((way) => {
    const fault = faultOf(way);
    return fault ? [`${step}: "${way.name}" ${fault}`] : [];
  });
}
