import type { StyleProp, ViewStyle } from 'react-native';
import Animated from 'react-native-reanimated';
import { PlainView } from '../ui/Plain';
import type { RowSetting } from './faceProps';

/**
 * Shows where a drag may begin; the strip itself belongs to the list. The two lines of the drag icon are plain borders:
 * a vector picture in every row would cost more than all else that a page has to move.
 */
export function DragHandle({ setting, style }: { setting: RowSetting; style: StyleProp<ViewStyle> }) {
  const { handleStyle, look } = setting;
  return (
    <PlainView style={style}>
      {handleStyle ? (
        <Animated.View style={[look.styles.fadingHandleLines, handleStyle]} />
      ) : (
        <PlainView style={look.styles.handleLines} />
      )}
    </PlainView>
  );
}
