/** The z-order of the home screen, from back to front. Of views on the same layer, the one drawn later is in front. */
const ORDER = [
  'pages',
  'header',
  'pageFade',
  'restingComposer',
  'scrim',
  'calendar',
  'actionSheet',
  /** Shown temporarily in place of the header. */
  'headerCover',
  /** List pills, today button and attachments. */
  'sessionOverlay',
  'assigneeStrip',
  /** The composer while the user writes, when it lies on the action sheet's panel. */
  'liveComposer',
] as const;

export const LAYER = Object.fromEntries(ORDER.map((name, index) => [name, index + 1])) as Record<
  (typeof ORDER)[number],
  number
>;

/** The stacking order of what lies over the rows of a day's page. */
export const PAGE_LAYER = { chrome: 1, celebration: 2, hints: 3 };
