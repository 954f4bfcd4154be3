import type { StyleProp, ViewStyle } from 'react-native';
import type { RowFragment } from '../day/rowModel';
import type { RowLook } from './rowLook';

/** What all rows of a list share: its look, the marks that are on, and styles that move in all rows at once. */
export interface RowSetting {
  look: RowLook;
  /** The list is sorted by hand, so rows that may be moved show their handle. */
  dragEnabled: boolean;
  trailingBadge: boolean;
  trailingFill: boolean;
  badgeStyle?: StyleProp<ViewStyle>;
  fillStyle?: StyleProp<ViewStyle>;
  handleStyle?: StyleProp<ViewStyle>;
  pulseStyle?: StyleProp<ViewStyle>;
  toggleStyle?: StyleProp<ViewStyle>;
}

export interface FaceProps {
  row: RowFragment;
  setting: RowSetting;
  /** The row is being edited, elsewhere on the screen. */
  editing: boolean;
}
