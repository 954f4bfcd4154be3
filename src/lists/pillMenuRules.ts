import { LIST_SORT_MODES, type ListSortMode } from '../db/listSortModes';
import type { enTranslation } from '../i18n/en';
import type { TextKey } from '../i18n/i18n';
import { clamp } from '../lib/rubberBand';
import { MAX_FONT_MULTIPLIER } from '../ui/typography';
import type { ListFilter } from './slidingIndicator';

export const PILL_MENU_RENAME = 0;
export const PILL_MENU_ADD_AFTER = 1;
export const PILL_MENU_DELETE = 2;
export const PILL_MENU_EDIT = 3;
export const PILL_MENU_REORDER = 4;
export const PILL_MENU_SHARE = 5;
export const PILL_MENU_TOGGLE_HIDDEN = 6;

export interface PillAnchor {
  x: number;
  y: number;
  width: number;
  height: number;
}

/** The pressed pill, as the menu shows it, and the sort mode of its list. */
export interface PillMenuRequest {
  filter: ListFilter;
  /** The pill's box in window coordinates. */
  anchor: PillAnchor;
  isAll: boolean;
  /** The mode by which the list is sorted now. */
  currentSortMode: string;
  /** Where a newly chosen sort mode is stored: on the device, with the list, or in the user's preferences. */
  sortTarget: 'device' | 'list' | 'pref';
  /** Only with "pref": the sort mode that the user has chosen, or null while the owner's order is followed. */
  userSortMode: string | null;
  pillBg: string;
  dotColor: string;
  labelColor: string;
  count: number;
  isNew: boolean;
  /** Shown instead of the name while the pill has its short form. */
  initials: string | null;
}

/** "owner" is the choice to follow the sort mode of the list's owner instead of one of the user's own. */
export type SortChoice = ListSortMode | 'owner';

export const SORT_TEXT_KEYS: Record<SortChoice, TextKey> = {
  owner: 'sort.ownerOrder',
  created: 'sort.created',
  updated: 'sort.updated',
  alphabetical: 'sort.alphabetically',
  reminder: 'sort.reminder',
  carriedMost: 'sort.carriedMost',
  carriedLeast: 'sort.carriedLeast',
  manual: 'sort.manual',
};

type SortFields = Pick<PillMenuRequest, 'sortTarget' | 'userSortMode' | 'currentSortMode'>;

export function sortChoicesFor({ sortTarget }: Pick<SortFields, 'sortTarget'>): SortChoice[] {
  return sortTarget === 'pref' ? ['owner', ...LIST_SORT_MODES] : [...LIST_SORT_MODES];
}

export function markedSortChoice({ sortTarget, userSortMode, currentSortMode }: SortFields): string {
  return sortTarget === 'pref' ? (userSortMode ?? 'owner') : currentSortMode;
}

export interface MenuRow {
  action: number;
  textKey: TextKey;
  disabled: boolean;
}

interface MenuFacts {
  sharedWithMe: boolean;
  hidden: boolean;
  canAdd: boolean;
  canReorder: boolean;
  canShare: boolean;
}

type MenuText = keyof typeof enTranslation.filterMenu;

export function menuRowsFor({ sharedWithMe, hidden, canAdd, canReorder, canShare }: MenuFacts): MenuRow[] {
  const row = (action: number, name: MenuText, disabled = false): MenuRow => ({
    action,
    textKey: `filterMenu.${name}`,
    disabled,
  });
  return [
    ...(sharedWithMe ? [] : [row(PILL_MENU_RENAME, 'rename')]),
    row(PILL_MENU_EDIT, 'editList'),
    ...(canShare ? [row(PILL_MENU_SHARE, sharedWithMe ? 'sharingOptions' : 'share')] : []),
    row(PILL_MENU_TOGGLE_HIDDEN, hidden ? 'showInAll' : 'hideFromAll'),
    row(PILL_MENU_REORDER, 'reorder', !canReorder),
    row(PILL_MENU_ADD_AFTER, 'addAfter', !canAdd),
    row(PILL_MENU_DELETE, sharedWithMe ? 'leave' : 'delete'),
  ];
}

export const MENU_ROW_HEIGHT = 46;
const MENU_WIDTH = 250;
const MENU_PADDING = 12;
const EDGE_GAP = 8;
const ANCHOR_GAP = 10;

/** Places the menu under the pill, but inside the window. Its width grows with the text size. */
export function menuPlaceFor(
  anchor: PillAnchor,
  rowCount: number,
  window: { width: number; height: number },
  fontScale = 1,
) {
  const width = Math.min(MENU_WIDTH * clamp(fontScale, 1, MAX_FONT_MULTIPLIER), window.width - 2 * EDGE_GAP);
  const height = rowCount * MENU_ROW_HEIGHT + MENU_PADDING;
  const left = Math.max(EDGE_GAP, Math.min(anchor.x, window.width - width - EDGE_GAP));
  const below = anchor.y + anchor.height + ANCHOR_GAP;
  const top = Math.max(EDGE_GAP, Math.min(below, window.height - height - EDGE_GAP));
  return { left, top, width };
}
