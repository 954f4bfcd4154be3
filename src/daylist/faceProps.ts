import type { ComponentProps } from 'react';
import type Animated from 'react-native-reanimated';
import type { RowFragment } from './dayListModel';
import type { RowLook } from './rowLook';

export type MovingStyle = ComponentProps<typeof Animated.View>['style'];

/** What all rows of a list share: its look, the marks that are on, and styles that move in all rows at once. */
export interface RowSetting {
  look: RowLook;
  /** The list is sorted by hand, or was a moment ago, so rows that may be moved show their handle. */
  dragEnabled: boolean;
  trailingBadge: boolean;
  trailingFill: boolean;
  badgeStyle?: MovingStyle;
  fillStyle?: MovingStyle;
  /** Set only while the handles fade to their faint look, which at rest needs no animated style. */
  handleStyle?: MovingStyle;
  /** Set only while the handles of tasks and notes slide in or out. */
  handleSlide?: MovingStyle;
  newDotStyle?: MovingStyle;
  toggleStyle?: MovingStyle;
}

export interface FaceProps {
  row: RowFragment;
  setting: RowSetting;
  /** The row is being edited, elsewhere on the screen. */
  editing: boolean;
}
