import { useEffect, useRef } from 'react';
import type { SharedValue } from 'react-native-reanimated';
import { useSelector } from 'react-redux';
import type { RootState } from '../store/state';
import { parseHexColor } from '../ui/colorContrast';
import { activeFilterIndexOf, followActivePill, type ListFilter } from './slidingIndicator';

export const FILTERS_PADDING_TOP = 13;
export const FILTERS_BOTTOM_PADDING = 7;
/** The height reserved for the bar while it stands on the composer, a little more than the bar itself takes. */
export const FILTERS_SEATED_HEIGHT = 68;

type Filters = readonly ListFilter[] | null | undefined;

export function useActiveFilterIndex(filterList: Filters): number {
  return useSelector((state: RootState) => activeFilterIndexOf(filterList, state.nonPersistent.activeFilterId));
}

export interface ActivePillFollowerProps {
  filterList: Filters;
  indexSV: SharedValue<number>;
  /** True while an item is being written or edited. The active filter may change then, but the bar must not scroll. */
  paused: boolean;
  scrollToPill(index: number): void;
}

/**
 * Keeps the active pill in view. Renders nothing: it is a component so that a new filter does not re-render the bar.
 */
export function ActivePillFollower({ filterList, indexSV, paused, scrollToPill }: ActivePillFollowerProps) {
  const index = useActiveFilterIndex(filterList);
  // A restored list can be the active filter before `filterList` contains it. Until it does, the bar and the highlight
  // stay where they are.
  const isBehind = useSelector(({ nonPersistent: { activeFilterId }, lists }: RootState) => {
    const isActive = ({ id }: { id: string | number }) => id === activeFilterId;
    return lists.lists.some(isActive) && !filterList?.some(isActive);
  });
  const shown = useRef<number | null>(null);

  useEffect(() => {
    if (!isBehind) indexSV.set(index);
  }, [isBehind, index, indexSV]);
  useEffect(() => {
    if (isBehind) return;
    const next = followActivePill(shown.current, index, paused);
    shown.current = next.shown;
    if (next.scroll) scrollToPill(index);
  }, [isBehind, index, paused, scrollToPill]);
  return null;
}

/** Blends a colour, at an opacity of `alpha`, over an opaque one. If either is unreadable, returns the background. */
export function compositeOver(foreground: string | null | undefined, alpha: number, background: string): string {
  const above = parseHexColor(foreground);
  const below = parseHexColor(background);
  if (!above || !below) return background || '#ffffff';
  return `rgb(${above.map((channel, i) => Math.round(channel * alpha + below[i] * (1 - alpha))).join(', ')})`;
}
