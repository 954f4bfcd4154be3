import { useMemo } from 'react';
import { StyleSheet, View } from 'react-native';
import { useSharedValue } from 'react-native-reanimated';
import { ROW_HEIGHT } from '../ui/uiConstants';
import type { RowFragment } from './dayListModel';
import { RowFace } from './RowFace';
import type { RowPalette } from './rowPalette';
import { useRowSetting } from './useRowSetting';

export interface TolvoDayRowProps extends RowPalette {
  /** A `RowFragment` as JSON. */
  row: string;
  editing: boolean;
  fontScale: number;
  dragEnabled: boolean;
  trailingBadge: boolean;
  trailingFill: boolean;
}

/** Draws a single row outside the list, looking as it does in the list. */
export function TolvoDayRow({ row: text, editing, ...look }: TolvoDayRowProps) {
  const row = useMemo((): RowFragment => JSON.parse(text), [text]);
  const setting = useRowSetting({ ...look, palette: look, active: true }, useSharedValue(0), !!row.nw);
  return (
    <View style={styles.row} aria-hidden>
      <RowFace row={row} setting={setting} editing={editing} completed={!!row.c} />
    </View>
  );
}

const styles = StyleSheet.create({ row: { height: ROW_HEIGHT, pointerEvents: 'none' } });
