import { StyleSheet, View } from 'react-native';
import { AllClearBlock, type AllClearBlockProps } from './AllClearBlock';
import { ALL_CLEAR_HEIGHT, ALL_CLEAR_PAD_TOP, type AllClearRow } from './allClear';

interface AllClearItemProps extends Pick<AllClearBlockProps, 'onEntered'> {
  item: AllClearRow;
}

/** The last row of a day on which everything is done. */
export function AllClearItem({ item: { hint, token, enters }, onEntered }: AllClearItemProps) {
  return (
    <View style={styles.row}>
      <AllClearBlock key={token} hint={hint} token={token} enters={enters} onEntered={onEntered} />
    </View>
  );
}

const styles = StyleSheet.create({ row: { height: ALL_CLEAR_HEIGHT, paddingTop: ALL_CLEAR_PAD_TOP } });
