import type { ReactNode } from 'react';
import { TouchableOpacity, type TouchableOpacityProps, type ViewStyle } from 'react-native';

export interface Reach {
  left: number;
  right: number;
  top?: number;
  bottom?: number;
}

/** Enlarges a glyph's touch area by padding. Negative margins of the same size keep the layout unchanged. */
export function reachStyle({ left, right, top = 0, bottom = 0 }: Reach, place: ViewStyle = {}): ViewStyle {
  const margin = (side: 'Left' | 'Right' | 'Top' | 'Bottom') => Number(place[`margin${side}`] ?? 0);
  return {
    paddingLeft: left,
    paddingRight: right,
    paddingTop: top,
    paddingBottom: bottom,
    marginLeft: margin('Left') - left,
    marginRight: margin('Right') - right,
    marginTop: margin('Top') - top,
    marginBottom: margin('Bottom') - bottom,
  };
}

interface HeaderTouchProps extends TouchableOpacityProps {
  reach: Reach;
  place?: ViewStyle;
  children: ReactNode;
}

/** A glyph in the header that acts as a button and dims while pressed. */
export function HeaderTouch({ reach, place, ...touchable }: HeaderTouchProps) {
  return <TouchableOpacity accessibilityRole="button" {...touchable} style={reachStyle(reach, place)} />;
}
