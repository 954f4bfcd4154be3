import type { StyleProp, ViewStyle } from 'react-native';
import { StyleSheet, View } from 'react-native';
import Svg, { Path } from 'react-native-svg';

export interface PlayMarkProps {
  /** The disc's diameter. */
  disc: number;
  discAlpha: number;
  glyphWidth: number;
  glyphHeight: number;
  /** How far the triangle is moved to the right, so that it looks centred. */
  nudge: number;
  color: string;
  style?: StyleProp<ViewStyle>;
}

/** Marks a picture as a video. */
export function PlayMark({ disc, discAlpha, glyphWidth, glyphHeight, nudge, color, style }: PlayMarkProps) {
  const centre = disc / 2;
  const left = centre - glyphWidth / 2 + nudge;
  const top = centre - glyphHeight / 2;
  const size = { width: disc, height: disc, borderRadius: centre };
  return (
    <View style={[styles.disc, size, { backgroundColor: `rgba(0,0,0,${discAlpha})` }, style]}>
      <Svg width={disc} height={disc} viewBox={`0 0 ${disc} ${disc}`} aria-hidden>
        <Path d={`M${left} ${top}L${left + glyphWidth} ${centre}L${left} ${top + glyphHeight}Z`} fill={color} />
      </Svg>
    </View>
  );
}

const styles = StyleSheet.create({ disc: { overflow: 'hidden', pointerEvents: 'none' } });
