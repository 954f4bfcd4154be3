import type { ReactNode } from 'react';
import type { RowKind } from '../store/sessionSelectors';

export interface ActionMenuTile {
  key: string;
  label: string;
  /** Read out by screen readers in place of the label. */
  accessibilityLabel?: string;
  glyph(color: string): ReactNode;
  onPress(): void;
}

export type TileKey =
  | 'camera'
  | 'gallery'
  | 'attach'
  | 'moveToBookmark'
  | 'addBookmark'
  | 'newList'
  | 'assign'
  | 'moveToTop'
  | 'pinToggle'
  | 'moveToBottom'
  | 'convertToNote'
  | 'archiveToggle'
  | 'share';

/** What decides which tiles an item gets. */
export interface TileFacts {
  isDraft: boolean;
  kind: RowKind;
  /** Whether the user may only view the item. */
  isViewer: boolean;
  /** Whether there is anybody to assign. */
  hasPeople: boolean;
  canMoveToTop: boolean;
  canMoveToBottom: boolean;
  hasNextBookmark: boolean;
  canShare: boolean;
  enabledFor(action: string): boolean;
}

/** The tiles that an item gets, in the order of the grid. */
export function offeredTiles(facts: TileFacts): TileKey[] {
  const { isDraft, kind, enabledFor } = facts;
  const isNote = kind === 'note';
  const isTask = kind === 'task';
  const mayChangeRow = !isDraft && !facts.isViewer && kind !== 'bookmark';
  const offers: Array<[TileKey, boolean]> = [
    ['camera', isTask && enabledFor('camera')],
    ['gallery', isTask && enabledFor('gallery')],
    ['attach', isTask && enabledFor('attach')],
    ['convertToNote', isDraft && enabledFor('newNote')],
    ['moveToBookmark', isTask && facts.hasNextBookmark],
    ['addBookmark', isDraft && enabledFor('addBookmark')],
    ['newList', isDraft && enabledFor('newList')],
    ['assign', isTask && enabledFor('assign') && facts.hasPeople],
    ['moveToTop', facts.canMoveToTop],
    ['pinToggle', mayChangeRow],
    ['moveToBottom', facts.canMoveToBottom],
    ['moveToBookmark', isNote && facts.hasNextBookmark],
    ['convertToNote', !isDraft && isTask && enabledFor('newNote')],
    ['archiveToggle', isNote && mayChangeRow],
    ['share', !isDraft && kind !== 'bookmark' && facts.canShare],
  ];
  return offers.filter(([, isOffered]) => isOffered).map(([key]) => key);
}
