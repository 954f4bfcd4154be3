import { type StyleProp, View, type ViewStyle } from 'react-native';
import Animated from 'react-native-reanimated';
import { DragIcon } from '../ui/icons';
import type { RowSetting } from './faceProps';
import { DRAG_HANDLE_ICON_SIZE } from './rowMetrics';

/** Shows where a drag may begin; the strip itself belongs to the list. */
export function DragHandle({ setting, style }: { setting: RowSetting; style: StyleProp<ViewStyle> }) {
  return (
    <View style={style}>
      <Animated.View style={setting.handleStyle}>
        <DragIcon size={DRAG_HANDLE_ICON_SIZE} strokeWidth={1.25} color={setting.look.palette.hintInkColor} />
      </Animated.View>
    </View>
  );
}
