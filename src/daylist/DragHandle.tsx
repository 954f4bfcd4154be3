import type { StyleProp, ViewStyle } from 'react-native';
import Animated from 'react-native-reanimated';
import { PlainView } from '../ui/Plain';
import type { RowSetting } from './faceProps';

interface DragHandleProps {
  setting: RowSetting;
  style: StyleProp<ViewStyle>;
  /** Whether the handle slides in when manual sorting is switched on, and out when it is switched off. */
  slides?: boolean;
}

/**
 * Marks where a drag may begin; the list itself handles the touches. The two lines of the drag icon are plain borders,
 * as a vector image in every row would slow down a moving page.
 */
export function DragHandle({ setting, style, slides }: DragHandleProps) {
  const { handleStyle, handleSlide, look } = setting;
  const lines = handleStyle ? (
    <Animated.View style={[look.styles.fadingHandleLines, handleStyle]} />
  ) : (
    <PlainView style={look.styles.handleLines} />
  );
  return (
    <PlainView style={style}>
      {slides && handleSlide ? <Animated.View style={handleSlide}>{lines}</Animated.View> : lines}
    </PlainView>
  );
}
