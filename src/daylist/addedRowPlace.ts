/** The top of the day page as it would be under the unfolded calendar. */
export function expandedPageTop({
  pageTop,
  calendarHeight,
  clipHeight,
}: {
  pageTop: number;
  calendarHeight: number;
  clipHeight: number;
}): number {
  'worklet';
  return pageTop + (clipHeight - calendarHeight);
}

/** Where the page's rows begin to show, below the list pills, while the calendar folds. */
export function rowBandTop({
  expandedTop,
  collapse,
  collapseDistance,
  headerOffset,
}: {
  expandedTop: number;
  collapse: number;
  collapseDistance: number;
  headerOffset: number;
}): number {
  'worklet';
  return expandedTop - Math.min(collapse, 1) * collapseDistance + headerOffset;
}
