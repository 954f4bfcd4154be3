import { type StyleProp, StyleSheet, View, type ViewStyle } from 'react-native';
import Animated from 'react-native-reanimated';
import { withAlpha } from '../ui/colors';
import { DRAG_HANDLE_REST_OPACITY } from '../ui/metrics';
import type { RowSetting } from './faceProps';

/**
 * Shows where a drag may begin; the strip itself belongs to the list. The two lines of the drag icon are plain borders:
 * a vector picture in every row would cost more than all else that a page has to move.
 */
export function DragHandle({ setting, style }: { setting: RowSetting; style: StyleProp<ViewStyle> }) {
  const { handleStyle, look } = setting;
  const ink = look.palette.hintInkColor;
  return (
    <View style={style}>
      {handleStyle ? (
        <Animated.View style={[styles.lines, { borderColor: ink }, handleStyle]} />
      ) : (
        <View style={[styles.lines, { borderColor: withAlpha(ink, DRAG_HANDLE_REST_OPACITY) }]} />
      )}
    </View>
  );
}

const styles = StyleSheet.create({
  lines: { width: 13, height: 6, borderTopWidth: 1, borderBottomWidth: 1 },
});
