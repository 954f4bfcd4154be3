import { textMonthFontSize } from '../ui/uiConstants';

// From the top inset down: the date row and the row of weekdays. `HOME_HEADER_HEIGHT` in ui/uiConstants is their sum.

export const HOME_HEADER_DATE_MARGIN_TOP = 6;
export const HOME_HEADER_DATE_HEIGHT = 48;
/** At the date row's left and right end. */
export const HOME_HEADER_DATE_PADDING_VERTICAL = 17;
export const HOME_HEADER_WEEKDAYS_MARGIN_TOP = 11;
export const HOME_HEADER_WEEKDAYS_HEIGHT = 18;
export const HOME_HEADER_WEEKDAY_FONT_SIZE = 12;
export const HOME_HEADER_DAY_MARGIN_TOP = 1.3;

/** How much wider than its letters are high the longest month is, such as "September 2027". */
const LONGEST_MONTH = 8.05;
/** The margins, the month's chevron and the buttons. */
const BESIDE_MONTH = 140;

/** On the narrowest phones the month is written smaller, and so to its end. */
export const monthFontSizeFor = (width: number) => Math.min(textMonthFontSize, (width - BESIDE_MONTH) / LONGEST_MONTH);
