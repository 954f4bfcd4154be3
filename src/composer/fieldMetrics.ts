import { MAX_FONT_MULTIPLIER } from '../ui/typography';
import {
  COMPOSER_CONTENT_PADDING,
  COMPOSER_LINE_HEIGHT,
  COMPOSER_MAX_LINES,
  MAX_WRAPPER_HEIGHT,
} from './growthMetrics';

export const FIELD_FONT_SIZE = 16;
export const FIELD_LINE_HEIGHT = COMPOSER_LINE_HEIGHT;
export const FIELD_PADDING_VERTICAL = COMPOSER_CONTENT_PADDING;
export const FIELD_MAX_LINES = COMPOSER_MAX_LINES;
export const FIELD_FRAME_HEIGHT = MAX_WRAPPER_HEIGHT;

export function fieldFontScale(scale: number): number {
  return scale > 0 ? Math.min(scale, MAX_FONT_MULTIPLIER) : 1;
}
