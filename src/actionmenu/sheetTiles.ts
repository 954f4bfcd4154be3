export const TILES_PER_LINE = 4;
export const SEATED_TILE_LINES = 2;
/** The last seat is the Done tile's. */
const SEATED_TILES = TILES_PER_LINE * SEATED_TILE_LINES - 1;

/** The tiles of the sheet at rest, and those that show once it is pulled up. */
export function splitTiles<T>(tiles: readonly T[], { hasDetails }: { hasDetails: boolean }) {
  const seated = tiles.slice(0, SEATED_TILES);
  return {
    seated,
    lifted: tiles.slice(SEATED_TILES),
    canExpand: hasDetails || tiles.length > SEATED_TILES,
    /** The seats left empty. */
    gap: SEATED_TILES - seated.length,
  };
}
