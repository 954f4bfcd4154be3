import { MAX_FONT_MULTIPLIER } from '../ui/typography';
import {
  COMPOSER_CONTENT_PADDING,
  COMPOSER_LINE_HEIGHT,
  COMPOSER_MAX_LINES,
  MAX_WRAPPER_HEIGHT,
} from './growthMetrics';

// The measures of the composer's text field, shared by the app and the device's view that draws the field.

export const FIELD_FONT_SIZE = 16;
export const FIELD_LINE_HEIGHT = COMPOSER_LINE_HEIGHT;
/** The space above and below the text. */
export const FIELD_PADDING_VERTICAL = COMPOSER_CONTENT_PADDING;
export const FIELD_MAX_LINES = COMPOSER_MAX_LINES;
const FIELD_MAX_FONT_SCALE = MAX_FONT_MULTIPLIER;
export const FIELD_FRAME_HEIGHT = MAX_WRAPPER_HEIGHT;
/** How far a changed placeholder rolls, in lines. */
export const FIELD_ROLL_TRAVEL = 1;
export const FIELD_ROLL_FADE_MS = 150;

const HEIGHT_SLACK = 0.5;

export function fieldFontScale(scale: number): number {
  return scale > 0 ? Math.min(scale, FIELD_MAX_FONT_SCALE) : 1;
}

export function fieldHeightFor(lines: number, scale = 1): number {
  return lines * FIELD_LINE_HEIGHT * scale + 2 * FIELD_PADDING_VERTICAL;
}

/** How high the field can grow. It is the same for every font size: with a larger font, fewer lines fit. */
export function fieldMaxHeight(lines = FIELD_MAX_LINES): number {
  return fieldHeightFor(lines);
}

/** Whether a text of this height is taller than the field can grow, and so scrolls. */
export function fieldScrollsAt(height: number, lines = FIELD_MAX_LINES): boolean {
  return height > fieldMaxHeight(lines) + HEIGHT_SLACK;
}

/** The number of lines in a text. `height` is that of the text alone, without the field's padding. */
export function fieldLinesFor(height: number, lineHeight: number): number {
  return lineHeight > 0 ? Math.max(1, Math.round(height / lineHeight)) : 1;
}

/** @offered The space above a line of text that is centred in a box. */
export function fieldBaselineOffset(boxHeight: number, lineHeight: number): number {
  return boxHeight >= lineHeight ? (boxHeight - lineHeight) / 2 : 0;
}
