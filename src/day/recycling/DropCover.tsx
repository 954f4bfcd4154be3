import { memo, type Ref, useImperativeHandle, useLayoutEffect, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import type { SharedValue } from 'react-native-reanimated';
import type { RowSetting } from '../../daylist/faceProps';
import { type LiveStyle, LiveView } from '../../daylist/LiveView';
import { renderCopy } from '../../daylist/RowCopy';
import type { ShownRow } from '../../daylist/useRowFragment';
import { ROW_HEIGHT } from '../../ui/uiConstants';

export interface CoverRow {
  row: ShownRow;
  slot: number;
}

export interface DropCoverHandle {
  prepare(nonce: number, rows: readonly CoverRow[]): void;
  clear(): void;
}

interface DropCoverProps {
  ref?: Ref<DropCoverHandle>;
  coverStyle: LiveStyle;
  /** Set to the nonce that `prepare` was given, once the copies of the rows are drawn. */
  readySV: SharedValue<number>;
  /** The height of the header above the first row. */
  headerOffset: number;
  setting: RowSetting;
}

/** Shows copies of moved rows at their new places, while the list below is still rendering its new order. */
export const DropCover = memo(function DropCover(props: DropCoverProps) {
  const { ref, coverStyle, readySV, headerOffset, setting } = props;
  const [cover, setCover] = useState<{ nonce: number; rows: readonly CoverRow[] } | null>(null);
  useImperativeHandle(ref, () => ({
    prepare: (nonce, rows) => setCover({ nonce, rows }),
    clear: () => setCover(null),
  }));
  useLayoutEffect(() => {
    if (cover) readySV.set(cover.nonce);
  }, [cover, readySV]);
  if (!cover) return null;
  return (
    <LiveView live={coverStyle} style={styles.cover}>
      {cover.rows.map(({ row, slot }) => (
        <View key={row.item.id} style={[styles.row, { top: headerOffset + slot * ROW_HEIGHT }]}>
          {renderCopy(row, setting)}
        </View>
      ))}
    </LiveView>
  );
});

const styles = StyleSheet.create({
  cover: { position: 'absolute', zIndex: 998, top: 0, left: 0, right: 0, height: 0, pointerEvents: 'none' },
  row: { position: 'absolute', left: 0, right: 0 },
});
