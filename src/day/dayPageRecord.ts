import type { TFunction } from 'i18next';
import type { ReactElement } from 'react';
import type { StyleProp, ViewStyle } from 'react-native';
import type { SharedValue } from 'react-native-reanimated';
import type { ItemRow, TaggedTask } from '../daylist/dayRow';
import type { Theme } from '../ui/colorThemes';
import type { AnyGesture } from '../ui/gestureTypes';
import type { DayRows } from './dayRows';

// The logic of one day page, composed of four hooks that share one record: useDayRows orders and filters, useRowActions
// answers touches, useViewportTracking follows the scroll, useDayChrome builds what stands around the rows.

export type TapRegion = 'checkbox' | 'label' | 'link' | 'surface';
export type LinkFinder = (row: ItemRow) => { href: string } | null | undefined;

/** The result of `useRowActions(rows)`. */
export interface DayRowActions {
  answerRowTap(row: ItemRow, region: TapRegion, linkOf: LinkFinder): void;
  answerRowLongPress(row: ItemRow): void;
  onToggleComplete(task: TaggedTask): void;
  /** Stores the order after a drop. `ids` are those of the page's tasks, notes and bookmarks. */
  commitOrder(ids: readonly string[]): void;
  commitRowDelete(row: ItemRow): void;
  toggleCompletedReveal(): void;
  refreshControl: ReactElement;
}

/** The result of `useViewportTracking(rows, actions)`. */
export interface DayViewport {
  /** Runs on the UI thread at every scroll frame. */
  onListScroll(offset: number): void;
  scrollGesture: AnyGesture;
  onContentSizeChange(width: number, height: number): void;
}

export interface DayChrome {
  theme: Theme;
  translate: TFunction;
  isActive: boolean;
  overdueHidden: { above: number; below: number };
  overdueAboveSV: SharedValue<number>;
  overdueBelowSV: SharedValue<number>;
  onOverdueAbovePress(): void;
  onOverdueBelowPress(): void;
  bottomChromeHeight: number;
  newHintLabel: string | null;
  onNewHintPress(): void;
  dayCelebrationProgress: SharedValue<number>;
  listCelebrationProgress: SharedValue<number>;
  listChip: { label: string; fill: string; ink: string } | null;
}

/** The result of `useDayChrome(rows, actions, viewport)`. */
export interface DayChromeParts {
  chrome: DayChrome;
  listHeaderComponent: ReactElement;
  listEmptyComponent: ReactElement;
  contentContainerStyle: StyleProp<ViewStyle>;
}

export type DayPageRecord = DayRows & DayRowActions & DayViewport & DayChromeParts;
