import { clamp01 } from '../lib/rubberBand';
import { MAX_AVATAR_DISCS } from '../sharing/people';
import { MAX_FONT_MULTIPLIER } from '../ui/typography';
import { CHECKBOX_SIZE, ROW_HEIGHT } from '../ui/uiConstants';
import { DRAG_HANDLE_EDGE_INSET, DRAG_HANDLE_SIZE, ROW_BORDER_WIDTH, ROW_CONTENT_INSET } from './rowHitTest';

// The sizes of a day-list row and its parts, and how long its motions last, for all code that draws one. Lengths are
// points, times milliseconds, opacities and shares 0 to 1.

// Tasks and notes

/** The space after the checkbox or a note's icon. */
export const CHECKBOX_GAP = 14;
export const CHECKBOX_STROKE = 2.5;
export const CHECKBOX_PINNED_STROKE = 6.5;
/** @offered The dash setting for the dashed ring of a task that the user may only read. */
export const CHECKBOX_DASH_STROKES = 3;
/** The side of the square view box in which the check mark is drawn. */
export const CHECK_VIEWBOX = 28;
/** The space between a checkbox's ring and the pie inside it that shows how long the task has been carried over. */
export const TRAILING_FILL_GAP = 1.5;
export const EDIT_ICON_SIZE = 20;
export const NOTE_DOT_SIZE = 10;
export const NOTE_DOT_PINNED_SIZE = 20;
export const NOTE_ICON_SIZE = 20;
/** The opacity of a note's icon when the note is archived, or when its list has no colour. */
export const NOTE_DIM_OPACITY = 0.7;
export const TITLE_FONT_SIZE = 15;
export const TITLE_MAX_LINES = 2;
export const STRIKE_HEIGHT = 1;
/** How far the strike-through lies below the middle of its text line. */
export const STRIKE_OFFSET = 0.5;
export const TIME_FONT_SIZE = 13;
export const TIME_GAP = 8;
export const OVERDUE_PAD_X = 6;
export const OVERDUE_PAD_Y = 2;
export const OVERDUE_RADIUS = 10;
/** The space before each trailing mark: chip, avatars, days badge, planned mark. */
export const TRAILING_GAP = 8;
export const BADGE_FONT_SIZE = 13;

// Attachment chip

export const CHIP_SIZE = 28;
export const CHIP_RADIUS = 6;
export const CHIP_LABEL_FONT_SIZE = 11;
export const CHIP_LABEL_LONG_FONT_SIZE = 8;
/** Labels of at least this many characters use the small font size. */
export const CHIP_LABEL_LONG_AT = 4;
export const CHIP_LABEL_TRACKING = 0.4;
export const CHIP_BADGE_HEIGHT = 16;
export const CHIP_BADGE_PAD_X = 4;
export const CHIP_BADGE_BORDER = 1.5;
export const CHIP_BADGE_OVERHANG = 3;
export const CHIP_BADGE_FONT_SIZE = 10;
export const CHIP_FAILED_FONT_SIZE = 16;
export const CHIP_PLAY_DISC = 16;
export const CHIP_PLAY_DISC_ALPHA = 0.55;
export const CHIP_PLAY_GLYPH_WIDTH = 7;
export const CHIP_PLAY_GLYPH_HEIGHT = 8;
export const CHIP_PLAY_GLYPH_NUDGE = 1;
export const CHIP_HIT_SLOP = 6;

// Assignees

export const AVATAR_SIZE = 20;
export const AVATAR_RING = 1;
export const AVATAR_OVERLAP = 6;
export const AVATAR_MAX = MAX_AVATAR_DISCS;
export const AVATAR_INITIAL_SHARE = 0.42;
export const AVATAR_GLYPH_SHARE = 0.55;
export const AVATAR_OVERFLOW_GAP = 3;
export const AVATAR_OVERFLOW_FONT_SIZE = 12;

// Handle, bookmarks, completed toggle, new-row dot and zone rule

/** @offered The size of the drag handle's icon, for a handle that is drawn as an image. */
export const DRAG_HANDLE_ICON_SIZE = 18;
export const DIVIDER_HANDLE_EDGE_INSET = 8;
export const DIVIDER_FONT_SIZE = 12;
export const DIVIDER_TRACKING = 0.6;
export const DIVIDER_GAP = 10;
export const DIVIDER_LABEL_MAX_SHARE = 0.6;
/** The space at the end of a bookmark's line, if the row shows a drag handle there. */
export const DIVIDER_LINE_HANDLE_INSET = 38;
export const DIVIDER_PENCIL_SIZE = 12;
export const DIVIDER_PENCIL_GAP = 6;
export const TOGGLE_CHEVRON_SIZE = 14;
export const TOGGLE_GAP = 8;
export const TOGGLE_FONT_SIZE = 12;
export const TOGGLE_TRACKING = 0.2;
export const TOGGLE_RULE_GAP = 4;
export const NEW_DOT_SIZE = 7;
export const NEW_DOT_CENTRE = contentLeft() / 2;
export const ZONE_RULE_INSET = 10;

// Touches

export const TAP_MAX_MS = 250;
export const TAP_MAX_TRAVEL = 10;
export const LONG_PRESS_MS = 300;
export const DRAG_HOLD_MS = 150;
export const PRESS_TINT_IN_MS = 150;
export const PRESS_TINT_OUT_MS = 200;
export const TOGGLE_PRESS_OPACITY = 0.5;
export const TOGGLE_PRESS_MS = 100;
export const EDIT_FADE_MS = 150;
/** How long the handles take to fade to their faint look after a switch to manual sorting. */
export const HANDLE_FADE_MS = 800;

// Completion

export const SWEEP_DURATION_MS = 620;
export const SWEEP_DELAY_MS = 20;
/** The width of the coloured band that crosses a completed row, as a multiple of the row's width. */
export const SWEEP_BAND_SCALE = 1.6;
export const SWEEP_FADE_START = 0.62;
const STRIKE_DRAW_SHARE = 0.62;
/**
 * The gradient of the band that crosses a completed row, from its trailing to its leading edge. `share` is a part of
 * the colour's peak opacity.
 */
export const SWEEP_STOPS: ReadonlyArray<readonly [position: number, share: number]> = [
  [0, 0],
  [0.3, 0.25],
  [0.52, 0.6],
  [0.72, 1],
  [0.88, 0.45],
  [1, 0],
];

// Arrival and leave

export const ARRIVAL_RISE = 12;
export const LEAVE_FADE_MS = 150;
/** A row counts as above the view only if its top lies more than this far above the view's top edge. */
export const ARRIVAL_BAND_SLACK = 1;

// Fold of completed rows

const FOLD_HOLD_EXTRA_MS = 80;
export const FOLD_FADE_MS = 220;
export const FOLD_GAP_MS = 300;
/** How long to wait for a fold to end: its duration and two more frames, so that its last frame has been painted. */
export const FOLD_MS = FOLD_GAP_MS + 34;
export const FOLD_SCALE = 0.92;
/** How fast a folding row fades. At progress p its opacity is 1 − 1.4 p, so the row is gone before the fold ends. */
export const FOLD_FADE_RATE = 1.4;

// Drag

export const DRAG_LIFT_MS = 150;
export const DRAG_LIFT_SCALE = 0.03;
export const DRAG_LIFT_FADE = 0.1;
export const DRAG_LIFT_SHADOW_OPACITY = 0.15;
export const DRAG_LIFT_SHADOW_RADIUS = 8;
/** @offered The span of recent finger movement over which a drag's speed is measured. */
export const DRAG_VELOCITY_WINDOW_MS = 100;
export const AUTO_SCROLL_ZONE_ROWS = 1.5;
/** The time in which auto-scrolling crosses the whole list while the dragged row is right at the edge of the view. */
export const AUTO_SCROLL_MS = 1500;
export const AUTO_SCROLL_MIN_DEPTH = 0.1;
export const AUTO_SCROLL_PUSH = 10;

/** The days-carried-over badge slides in from this far to the right. */
export const BADGE_SLIDE = 6;

// Flashes

export const FLASH_PULSES = 3;
const FLASH_STEP_MS = 300;
const FLASH_DIP = 0.2;
const FLASH_OUT_MS = 500;
const MOVED_FLASH_IN_MS = 200;
const MOVED_FLASH_HOLD_MS = 200;
const MOVED_FLASH_OUT_MS = 600;

export function contentLeft(): number {
  return ROW_CONTENT_INSET + ROW_BORDER_WIDTH;
}

/** @offered The x position at which the text of a task or a note begins. */
export function titleLeft(): number {
  return contentLeft() + CHECKBOX_SIZE + CHECKBOX_GAP;
}

/** @offered The x position of a drag handle's box. A bookmark's handle stands a little nearer to the row's edge. */
export function handleLeft(rowWidth: number, divider = false): number {
  return rowWidth - (divider ? DIVIDER_HANDLE_EDGE_INSET : DRAG_HANDLE_EDGE_INSET) - DRAG_HANDLE_SIZE;
}

export function rowRadius(): number {
  return ROW_HEIGHT / 2;
}

export function rowFontScale(scale: number): number {
  return scale > 0 ? Math.min(scale, MAX_FONT_MULTIPLIER) : 1;
}

/** How long it takes to draw the strike-through of a completed title. */
export function strikeDrawMs(): number {
  return SWEEP_DELAY_MS + SWEEP_DURATION_MS * STRIKE_DRAW_SHARE;
}

/** A completed row stays this long before it folds away or moves. */
export function foldHoldMs(): number {
  return Math.round(strikeDrawMs()) + FOLD_HOLD_EXTRA_MS;
}

export function flashDurationMs(pulses: number): number {
  'worklet';
  if (pulses <= 1) return MOVED_FLASH_IN_MS + MOVED_FLASH_HOLD_MS + MOVED_FLASH_OUT_MS;
  return (2 * pulses - 1) * FLASH_STEP_MS + FLASH_OUT_MS;
}

const easeInOut = (p: number, power: number) => {
  'worklet';
  return p < 0.5 ? 2 ** (power - 1) * p ** power : 1 - (2 - 2 * p) ** power / 2;
};

/** How strongly a row glows `t` ms after its flash began. */
export function flashStrength(t: number, pulses: number): number {
  'worklet';
  if (!(t > 0) || t >= flashDurationMs(pulses)) return 0;

  if (pulses <= 1) {
    if (t < MOVED_FLASH_IN_MS) return 1 - (1 - t / MOVED_FLASH_IN_MS) ** 3;
    const fading = t - MOVED_FLASH_IN_MS - MOVED_FLASH_HOLD_MS;
    return 1 - easeInOut(clamp01(fading / MOVED_FLASH_OUT_MS), 3);
  }

  const steps = 2 * pulses - 1;
  const step = Math.floor(t / FLASH_STEP_MS);
  if (step >= steps) return 1 - easeInOut(clamp01((t - steps * FLASH_STEP_MS) / FLASH_OUT_MS), 2);
  const eased = easeInOut(t / FLASH_STEP_MS - step, 2);
  if (step % 2) return 1 - (1 - FLASH_DIP) * eased;
  const start = step ? FLASH_DIP : 0;
  return start + (1 - start) * eased;
}

/** The speed of auto-scrolling, in points per second. `range` is the largest scroll offset. */
export function autoScrollSpeed(depth: number, range: number): number {
  'worklet';
  return range > 0 ? (range * Math.max(AUTO_SCROLL_MIN_DEPTH, depth)) / (AUTO_SCROLL_MS / 1000) : 0;
}

export function badgeRoomShare(progress: number, reduceMotion: boolean): number {
  'worklet';
  return reduceMotion ? 1 : clamp01(progress);
}

/** @offered The opacity of the days-carried-over badge. It stays 0 until the row has made nearly enough room for it. */
export function badgeInkShare(progress: number, reduceMotion: boolean, badgeWidth: number): number {
  'worklet';
  if (reduceMotion) return clamp01(progress);
  const start = Math.max(0, (badgeWidth - BADGE_SLIDE) / (badgeWidth + TRAILING_GAP - BADGE_SLIDE));
  return clamp01((progress - start) / (1 - start));
}
