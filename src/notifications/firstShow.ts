import { useState } from 'react';
import type { Entrance } from './entrance';
import type { TimelineItem } from './timeline';

/** Items that arrive within this time after the first ones join their staggered entrance. */
const FIRST_SHOW_MS = 400;
const LATEST_ENTRANCE = 7;
const ENTRANCE_STEP_MS = 30;

interface FirstShow {
  at: number;
  newestMs: number;
}

/** The first items enter one after another. Later, only items newer than those are animated. */
export function entranceOf({ at }: TimelineItem, index: number, firstShow: FirstShow | null): Entrance {
  if (!firstShow) return null;
  if (Date.now() - firstShow.at <= FIRST_SHOW_MS) return { delay: Math.min(index, LATEST_ENTRANCE) * ENTRANCE_STEP_MS };
  return at > firstShow.newestMs ? { delay: 0 } : null;
}

export function useFirstShow(items: readonly TimelineItem[]): FirstShow | null {
  const [firstShow, setFirstShow] = useState<FirstShow | null>(null);
  if (firstShow || !items.length) return firstShow;
  const show = { at: Date.now(), newestMs: items.reduce((newest, { at }) => Math.max(newest, at || 0), 0) };
  setFirstShow(show);
  return show;
}
