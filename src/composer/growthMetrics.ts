import { MIN_WRAPPER_HEIGHT, SCREEN_HEIGHT } from '../ui/uiConstants';

// The composer pill grows with its text up to four lines, and by a row for its controls once the text leaves them no
// room. A line box is the height of the field with one line at the current font size.

export const COMPOSER_LINE_HEIGHT = 20;
/** The space above and below the field's text. */
export const COMPOSER_CONTENT_PADDING = 15;
/** A text with more lines scrolls. Very low screens show one line fewer, to leave room for a draft's photos. */
export const COMPOSER_MAX_LINES = SCREEN_HEIGHT > 0 && SCREEN_HEIGHT < 600 ? 3 : 4;
export const MAX_WRAPPER_HEIGHT = 2 * COMPOSER_CONTENT_PADDING + COMPOSER_MAX_LINES * COMPOSER_LINE_HEIGHT;
export const COMPOSER_CONTROL_BOX = 32;
const CONTROLS_TEXT_GAP = 8;
/** The room kept free above the pill, so that it can grow without changing the layout around it. */
export const COMPOSER_GROWTH_ROOM = 104;

export function inputScrollsAt(height: number): boolean {
  return height >= MAX_WRAPPER_HEIGHT - 0.5;
}

/** The field's height with one line of text, given its `height` with `lines` lines. Null if the text scrolls. */
export function oneLineHeightFor(height: number, lines: number): number | null {
  if (!(height > 0) || !(lines >= 1) || (lines > 1 && inputScrollsAt(height))) return null;
  const padding = 2 * COMPOSER_CONTENT_PADDING;
  return padding + Math.round((height - padding) / lines);
}

export function controlsRowFor(lineBox = MIN_WRAPPER_HEIGHT): number {
  'worklet';
  return Math.ceil(lineBox / 2 + COMPOSER_CONTROL_BOX / 2 + CONTROLS_TEXT_GAP - COMPOSER_CONTENT_PADDING);
}

function pillGrowthFor(inputHeight: number): number {
  'worklet';
  if (!(inputHeight > 0)) return 0;
  return Math.min(MAX_WRAPPER_HEIGHT, Math.max(MIN_WRAPPER_HEIGHT, Math.round(inputHeight))) - MIN_WRAPPER_HEIGHT;
}

/** How much taller than its minimum the pill should be. While nobody writes, only an enlarged font makes it taller. */
export function pillGrowthTarget(
  sessionLive: boolean,
  inputHeight: number,
  controlsRow: boolean,
  lineBox = MIN_WRAPPER_HEIGHT,
): number {
  'worklet';
  if (!sessionLive) return pillGrowthFor(lineBox);
  return pillGrowthFor(inputHeight) + (controlsRow ? controlsRowFor(lineBox) : 0);
}
