import type { ComponentProps } from 'react';
import type Animated from 'react-native-reanimated';
import type { RowFragment } from './dayListModel';
import type { RowLook } from './rowLook';

export type MovingStyle = ComponentProps<typeof Animated.View>['style'];

/** What all rows of a list share: their look, which marks they show, and their animated styles. */
export interface RowSetting {
  look: RowLook;
  /**
   * Whether rows that may be moved show their handle: the list is sorted by hand, or the handles are still sliding out.
   */
  dragEnabled: boolean;
  trailingBadge: boolean;
  trailingFill: boolean;
  badgeStyle?: MovingStyle;
  fillStyle?: MovingStyle;
  /** Set only while the handles fade from bright to faint. At rest they need no animated style. */
  handleStyle?: MovingStyle;
  /** Set only while the handles of tasks and notes slide in or out. */
  handleSlide?: MovingStyle;
  newDotStyle?: MovingStyle;
  toggleStyle?: MovingStyle;
}

export interface FaceProps {
  row: RowFragment;
  setting: RowSetting;
  /** Whether the user is editing this item in an editor outside the list. Its row then shows a pencil. */
  editing: boolean;
}
