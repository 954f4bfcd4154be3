import type { Attachment } from '../db/records';
import { ATTACHMENT_STRIP_HEIGHT } from './menuRoom';

// The places of the thumbnails in the attachment strip, worked out from the attachments alone without measuring views.

export const STRIP_THUMB_SIZE = 76;
export const STRIP_THUMB_RADIUS = 8;
/** Leaves room above and to the right of the thumbnail for the badge that removes it. */
export const STRIP_TILE_INSET = 6;
export const STRIP_CELL_HEIGHT = STRIP_THUMB_SIZE + 2 * STRIP_TILE_INSET;
export const STRIP_SIDE_PAD = 16;
export const STRIP_CELL_GAP = 10;

const MIN_ASPECT = 9 / 16;
const MAX_ASPECT = 16 / 9;

/** The width that suits the picture's proportions, within limits. */
export function thumbTileWidth({ width, height }: Pick<Attachment, 'width' | 'height'>, size: number): number {
  if (!width || !height || width < 0 || height < 0) return size;
  return Math.round(size * Math.min(MAX_ASPECT, Math.max(MIN_ASPECT, width / height)));
}

export const stripCellWidth = (thumbWidth: number) => thumbWidth + 2 * STRIP_TILE_INSET;

/** The place of a thumbnail in the strip's scrolled content, and the thumbnail's width. */
export interface StripCell {
  x: number;
  y: number;
  width: number;
}

export function stripCells(tiles: ReadonlyArray<{ id: string; width: number }>): Map<string, StripCell> {
  const y = (ATTACHMENT_STRIP_HEIGHT - STRIP_CELL_HEIGHT) / 2;
  let x = STRIP_SIDE_PAD;
  return new Map(
    tiles.map(({ id, width }) => {
      const cell = { x, y, width };
      x += stripCellWidth(width) + STRIP_CELL_GAP;
      return [id, cell];
    }),
  );
}

export interface StripTileRect {
  x: number;
  y: number;
  width: number;
  height: number;
  radius: number;
}

/** A thumbnail's place on the screen; null when it is scrolled out of view. */
export function stripTileRect(of: {
  layout: StripCell | null | undefined;
  scrollX?: number;
  stripY: number;
  windowWidth: number;
}): StripTileRect | null {
  const { layout, scrollX = 0, stripY, windowWidth } = of;
  if (!layout || !(layout.width > 0)) return null;
  const x = layout.x - scrollX;
  if (x + layout.width <= 0 || x >= windowWidth) return null;
  const y = stripY + layout.y + STRIP_TILE_INSET;
  return { x, y, width: layout.width, height: STRIP_THUMB_SIZE, radius: STRIP_THUMB_RADIUS };
}
