import { textMonthFontSize } from '../ui/uiConstants';

// The header's measures, from top to bottom: the date row, then the row of weekday names. Together they are
// `HOME_HEADER_HEIGHT` in ui/uiConstants.

export const HOME_HEADER_DATE_MARGIN_TOP = 6;
export const HOME_HEADER_DATE_HEIGHT = 48;
/** Despite its name, the padding at the left and right end of the date row. */
export const HOME_HEADER_DATE_PADDING_VERTICAL = 17;
export const HOME_HEADER_WEEKDAYS_MARGIN_TOP = 11;
export const HOME_HEADER_WEEKDAYS_HEIGHT = 18;
export const HOME_HEADER_WEEKDAY_FONT_SIZE = 12;
export const HOME_HEADER_DAY_MARGIN_TOP = 1.3;

/** The width that the date cannot use: margins, the chevron after it, and the buttons, including the bell. */
const BESIDE_DATE = 145;
const THIN_LETTERS = /[ .,ijl]/g;
/** Average widths of thin letters and of all others, as parts of the font size. */
const THIN_WIDTH = 0.24;
const LETTER_WIDTH = 0.65;

/** Shrinks a date that would not fit beside the buttons, so that it is not cut off. */
export function dateFontSizeFor(width: number, text: string): number {
  const thin = text.match(THIN_LETTERS)?.length ?? 0;
  const length = THIN_WIDTH * thin + LETTER_WIDTH * (text.length - thin);
  return Math.min(textMonthFontSize, (width - BESIDE_DATE) / length);
}
