import { StyleSheet } from 'react-native';
import Animated, { type SharedValue, useAnimatedStyle } from 'react-native-reanimated';
import { AllClearBlock, type AllClearBlockProps } from './AllClearBlock';
import { ALL_CLEAR_HEIGHT, ALL_CLEAR_PAD_TOP, type AllClearRow } from './allClear';

interface AllClearItemProps extends Pick<AllClearBlockProps, 'onEntered'> {
  item: AllClearRow;
  /** How far it is from its place below the rows, which may be making room for more. */
  offset: SharedValue<number>;
}

/** The last row of a day on which everything is done. */
export function AllClearItem({ item: { hint, token, enters }, offset, onEntered }: AllClearItemProps) {
  const place = useAnimatedStyle(() => ({ transform: [{ translateY: offset.get() }] }));
  return (
    <Animated.View style={[styles.row, place]}>
      <AllClearBlock key={token} hint={hint} token={token} enters={enters} onEntered={onEntered} />
    </Animated.View>
  );
}

const styles = StyleSheet.create({ row: { height: ALL_CLEAR_HEIGHT, paddingTop: ALL_CLEAR_PAD_TOP } });
