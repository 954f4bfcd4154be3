/** Where the day page would begin if the calendar above it were unfolded. */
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

/** The top of the area in which the page's rows show, right below the list pills. It moves up as the calendar folds. */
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
