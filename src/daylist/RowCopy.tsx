import type { ReactElement } from 'react';
import { StyleSheet } from 'react-native';
import { PlainView } from '../ui/Plain';
import { ROW_HEIGHT } from '../ui/uiConstants';
import { AllClearBlock } from './AllClearBlock';
import { ALL_CLEAR_HEIGHT, ALL_CLEAR_PAD_TOP } from './allClear';
import type { RowSetting } from './faceProps';
import { RowFace } from './RowFace';
import { type ShownRow, useRowFragment } from './useRowFragment';

interface RowCopyProps {
  row: ShownRow;
  setting: RowSetting;
}

function RowCopy({ row, setting }: RowCopyProps) {
  const fragment = useRowFragment(row);
  return (
    <PlainView inert aria-hidden style={styles.row}>
      <RowFace row={{ ...fragment, id: '' }} setting={setting} editing={false} completed={!!fragment.c} />
    </PlainView>
  );
}

/** Draws a copy of a row elsewhere on the screen. The copy takes no touches, and screen readers do not find it. */
export function renderCopy(row: ShownRow, setting: RowSetting): ReactElement {
  const { item } = row;
  if (item._kind !== 'allClear') return <RowCopy key={item.id} row={row} setting={setting} />;
  return (
    <PlainView inert aria-hidden style={styles.allClear}>
      <AllClearBlock hint={item.hint} token={0} enters={false} />
    </PlainView>
  );
}

const styles = StyleSheet.create({
  row: { height: ROW_HEIGHT },
  allClear: { height: ALL_CLEAR_HEIGHT, paddingTop: ALL_CLEAR_PAD_TOP },
});
