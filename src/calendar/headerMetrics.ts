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

/** The margins, the chevron after the date and the buttons, the bell among them. */
const BESIDE_DATE = 145;
const THIN_LETTERS = /[ .,ijl]/g;
/** By the letters' height. */
const THIN_WIDTH = 0.24;
const LETTER_WIDTH = 0.65;

/** What would not fit beside the buttons is written smaller, and so to its end. */
export function dateFontSizeFor(width: number, text: string): number {
  const thin = text.match(THIN_LETTERS)?.length ?? 0;
  const length = THIN_WIDTH * thin + LETTER_WIDTH * (text.length - thin);
  return Math.min(textMonthFontSize, (width - BESIDE_DATE) / length);
}
