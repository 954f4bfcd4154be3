const TILES_PER_LINE = 4;
const SEATED_TILE_LINES = 2;
/** One fewer, since the last place belongs to the Done tile. */
const SEATED_TILES = TILES_PER_LINE * SEATED_TILE_LINES - 1;

/** The tiles of the sheet at rest, and those that show once it is pulled up. */
export function splitTiles<T>(tiles: readonly T[], { hasDetails }: { hasDetails: boolean }) {
  const seated = tiles.slice(0, SEATED_TILES);
  return {
    seated,
    lifted: tiles.slice(SEATED_TILES),
    canExpand: hasDetails || tiles.length > SEATED_TILES,
    /** How many places stay empty at rest. */
    gap: SEATED_TILES - seated.length,
  };
}

/** The least room under the tiles of the sheet at rest. */
const TILES_FOOT = 10;

/** The sheet's height at rest: the keyboard's, or more where that would cut off the labels of the last tiles. */
export function sheetSeatFor({
  keyboard,
  tiles,
  bottomInset,
}: {
  keyboard: number;
  tiles: number;
  bottomInset: number;
}) {
  return Math.max(keyboard, tiles + Math.max(TILES_FOOT, bottomInset));
}
