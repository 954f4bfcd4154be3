// Colours for a calendar that does not follow the theme. The app's own calendar does, and uses none of these.

/** @offered */
export const dayTextColor = '#2d4150';
/** @offered The number and the dots of a day that cannot be chosen. */
export const textDisabledColor = '#d9e1e8';
/** @offered A day outside the month that is shown. */
export const textInactiveColor = '#d9e1e8';
/** @offered */
export const selectedDayTextColor = 'black';
/** @offered Today's number, and its circle while today is selected. */
export const todayAndSelectedBackgroundColor = '#DE2E2B';
/** @offered The dots of every day that is not selected. */
export const dotColor = '#d9e1e8';
/** @offered */
export const selectedDotColor = 'white';
