import { expect, test } from 'vitest';
import { offeredTiles, type TileFacts } from './menuTiles';

const everything: TileFacts = {
  isDraft: false,
  kind: 'task',
  isViewer: false,
  hasPeople: true,
  canMoveToTop: true,
  canMoveToBottom: true,
  hasNextBookmark: true,
  canShare: true,
  enabledFor: () => true,
};
const onlyViewed: Partial<TileFacts> = {
  isViewer: true,
  canMoveToTop: false,
  canMoveToBottom: false,
  hasNextBookmark: false,
  enabledFor: () => false,
};
const nowhereToMove: Partial<TileFacts> = { canMoveToTop: false, canMoveToBottom: false, hasNextBookmark: false };

test.each([
  {
    item: 'a draft',
    facts: { isDraft: true, ...nowhereToMove },
    tiles: 'camera gallery attach convertToNote addBookmark newList assign',
  },
  {
    item: 'a task',
    facts: {},
    tiles: 'camera gallery attach moveToBookmark assign moveToTop pinToggle moveToBottom convertToNote share',
  },
  {
    item: 'a note',
    facts: { kind: 'note', enabledFor: () => false },
    tiles: 'moveToTop pinToggle moveToBottom moveToBookmark archiveToggle share',
  },
  { item: 'a bookmark', facts: { kind: 'bookmark', enabledFor: () => false, ...nowhereToMove }, tiles: '' },
  { item: 'a task that may only be viewed', facts: onlyViewed, tiles: 'share' },
  {
    item: 'a task of a list without people',
    facts: { hasPeople: false, ...nowhereToMove },
    tiles: 'camera gallery attach pinToggle convertToNote share',
  },
] as const)('$item', ({ facts, tiles }) => {
  expect(offeredTiles({ ...everything, ...facts }).join(' ')).toBe(tiles);
});
