const TILES_PER_LINE = 4;
const SEATED_TILE_LINES = 2;
/** How many tiles fit while the sheet is not pulled up, besides the Done tile, which takes the last place. */
const SEATED_TILES = TILES_PER_LINE * SEATED_TILE_LINES - 1;

/** The tiles that the sheet always shows, and those that show once it is pulled up. */
export function splitTiles<T>(tiles: readonly T[], { hasDetails }: { hasDetails: boolean }) {
  const seated = tiles.slice(0, SEATED_TILES);
  return {
    seated,
    lifted: tiles.slice(SEATED_TILES),
    canExpand: hasDetails || tiles.length > SEATED_TILES,
    /** How many places for tiles stay empty while the sheet is not pulled up. */
    gap: SEATED_TILES - seated.length,
  };
}

/** The least room between the tiles and the bottom of the screen. */
const TILES_FOOT = 10;

/** The sheet's usual height: that of the keyboard, or more where the labels of the last tiles would be cut off. */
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
