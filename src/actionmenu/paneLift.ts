import { clamp } from '../lib/rubberBand';
import { SHEET_EXPAND_MAX } from './sheetDragRules';

// The sheet rises when a pane's text field takes the keyboard, so that the field stays in sight.

/** The gap between the text field and the keyboard below it. */
const PANE_LIFT_MARGIN = 12;

/** How far the sheet must rise to keep a text field above the keyboard. `inputBottom` is the field's lower edge. */
export function paneLiftFor(place: { inputBottom: number; seat: number; keyboard: number }): number {
  'worklet';
  const { inputBottom, seat, keyboard } = place;
  if (inputBottom <= 0 || keyboard <= 0) return 0;
  const uncovered = Math.max(0, seat - keyboard);
  return clamp(inputBottom + PANE_LIFT_MARGIN - uncovered, 0, SHEET_EXPAND_MAX);
}

/** How far the sheet has moved while the keyboard rises or falls; negative is up. */
export function paneLiftOffset(way: { lift: number; keyboard: number; keyboardFull: number }): number {
  'worklet';
  const { lift, keyboard, keyboardFull } = way;
  return lift > 0 && keyboardFull > 0 ? -lift * clamp(keyboard / keyboardFull, 0, 1) : 0;
}
