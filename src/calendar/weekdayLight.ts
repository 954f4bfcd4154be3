// The weekday name of the day in view is lit, and the light slides along with the day pager. From the last column it
// goes on to the first.

const aroundWeek = (columns: number) => {
  'worklet';
  return ((columns % 7) + 7) % 7;
};

/**
 * The weekday column of the day in view, with a fraction while the day pager moves. `translate` is the pager's
 * `translateX`: 0 today, −1 page width tomorrow.
 */
function weekdayLightAt(translate: number, todayColumn: number, pageWidth: number): number {
  'worklet';
  return pageWidth > 0 ? aroundWeek(todayColumn - translate / pageWidth) : todayColumn;
}

/** How much the name in `column` is lit, 0 to 1. */
export function weekdayLight(translate: number, todayColumn: number, column: number, pageWidth: number): number {
  'worklet';
  if (pageWidth <= 0) return 0;
  const apart = aroundWeek(weekdayLightAt(translate, todayColumn, pageWidth) - column);
  return Math.max(0, 1 - Math.min(apart, 7 - apart));
}
