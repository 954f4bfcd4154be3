const TILES_PER_LINE = 4;
const SEATED_TILE_LINES = 2;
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

/** The least room under the tiles of the sheet at rest. */
const TILES_FOOT = 10;

/** The sheet's height at rest is the keyboard's, whose place it takes. On a low one the last tiles would lose their names. */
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
