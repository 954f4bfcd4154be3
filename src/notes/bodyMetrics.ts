// Measures of a note's body, for the editor and for the notice that replaces it. Points, unless noted; alphas are
// opacities from 0 to 1.

export const FONT_SIZE = 17;
export const TEXT_INSET_TOP = 4;
export const TEXT_INSET_BOTTOM = 24;
export const TEXT_INSET_X = 23;
/** Padding at both ends of every line, inside `TEXT_INSET_X`. */
export const LINE_FRAGMENT_PADDING = 5;
export const MIN_EDITOR_HEIGHT = 240;

/** @offered Width of the text column while the editor's width is unknown. */
export const COLUMN_WIDTH_FALLBACK = 300;
export const ATTACHMENT_MIN_WIDTH = 40;

const HEADING_SCALE1 = 1.34;
const HEADING_SCALE2 = 1.16;
const HEADING_SCALE3 = 1.05;
export const HEADING_SPACING_BEFORE = 10;

export const QUOTE_BAR_WIDTH = 2;
export const QUOTE_INDENT = 16;
export const QUOTE_INK_ALPHA = 0.7;
export const HIGHLIGHT_FILL_ALPHA_LIGHT = 1;
export const HIGHLIGHT_FILL_ALPHA_DARK = 0.3;
export const LIST_INDENT_PER_DEPTH = 18;
export const CHECK_BOX_TAP_SLOP = 10;

/** The text size in code blocks, as a multiple of the body's text size. */
export const CODE_BLOCK_FONT_SCALE = 0.86;
export const CODE_BLOCK_PADDING_X = 12;
export const CODE_BLOCK_PADDING_Y = 8;
export const CODE_BLOCK_MARGIN = 6;
export const CODE_BLOCK_CORNER_RADIUS = 6;
export const CODE_BOX_FILL_ALPHA = 0.06;

export const PLACEHOLDER_DEFAULT_HEIGHT = 160;
/** A placeholder's longer side is at most this many times its shorter one. */
export const PLACEHOLDER_MAX_ASPECT = 10;
export const PLACEHOLDER_FILL_ALPHA = 0.07;
export const IMAGE_PLACEHOLDER_CORNER_RADIUS = 10;
export const SKELETON_BAND_ALPHA = 0.06;
export const SKELETON_SWEEP_SECONDS = 1.8;
/** Half the width of the band that sweeps across a loading placeholder, as a share of the placeholder's width. */
export const SKELETON_BAND_HALF_WIDTH = 0.375;

export const VIDEO_TILE_MAX_WIDTH = 280;
export const VIDEO_TILE_MAX_HEIGHT = 220;
/** Aspect ratios of the tile that stands for a video: its width divided by its height. */
export const VIDEO_TILE_DEFAULT_ASPECT = 16 / 9;
export const VIDEO_TILE_MIN_ASPECT = 3 / 7;
export const VIDEO_TILE_MAX_ASPECT = 7 / 3;
export const VIDEO_PLAY_DISC = 44;
export const VIDEO_PLAY_DISC_ALPHA = 0.55;
export const VIDEO_PLAY_GLYPH_WIDTH = 15;
export const VIDEO_PLAY_GLYPH_HEIGHT = 18;
/** A triangle only looks centred when it is moved a little to the right. */
export const VIDEO_PLAY_GLYPH_NUDGE = 2;
export const VIDEO_LENGTH_FONT_SIZE = 12;
export const VIDEO_LENGTH_PILL_HEIGHT = 20;
export const VIDEO_LENGTH_PAD_X = 7;
export const VIDEO_LENGTH_INSET = 8;

export const FILE_CHIP_HEIGHT = 44;
export const FILE_CHIP_MAX_WIDTH = 320;
export const FILE_CHIP_CORNER_RADIUS = 8;
export const FILE_CHIP_FILL_ALPHA = 0.12;
export const FILE_CHIP_FONT_SIZE = 15;
export const FILE_CHIP_PAD_X = 12;

const HEADING_SCALES = [HEADING_SCALE1, HEADING_SCALE2, HEADING_SCALE3, 1, 1, 1];

export function headingSize(size: number, level: number): number {
  return size * HEADING_SCALES[Math.min(Math.max(Math.round(level) || 1, 1), 6) - 1];
}
