import { memo, type Ref, useImperativeHandle, useLayoutEffect, useState } from 'react';
import { StyleSheet } from 'react-native';
import type { SharedValue } from 'react-native-reanimated';
import type { RowSetting } from '../../daylist/faceProps';
import { type LiveStyle, LiveView } from '../../daylist/LiveView';
import { renderCopy } from '../../daylist/RowCopy';
import { LIFTED_GROUND } from '../../daylist/rowLook';
import type { ShownRow } from '../../daylist/useRowFragment';
import { ROW_HEIGHT } from '../../ui/uiConstants';

export interface DragGhostHandle {
  prepare(row: ShownRow): void;
  /** Removes the ghost if it still shows this row. */
  clear(id: string): void;
}

interface DragGhostProps {
  ref?: Ref<DragGhostHandle>;
  ghostStyle: LiveStyle;
  shadowStyle: LiveStyle;
  /** Set to the row's id once its copy is drawn. */
  readyIdSV: SharedValue<string | null>;
  setting: RowSetting;
}

/** The copy of a row that follows the finger. It lies over the list, from the top of the viewport. */
export const DragGhost = memo(function DragGhost(props: DragGhostProps) {
  const { ref, ghostStyle, shadowStyle, readyIdSV, setting } = props;
  // A new object for each request, so that `readyIdSV` is set again even if the same row is requested twice.
  const [copy, setCopy] = useState<{ row: ShownRow } | null>(null);
  useImperativeHandle(ref, () => ({
    prepare: (row) => setCopy({ row }),
    clear: (id) => setCopy((current) => (current?.row.item.id === id ? null : current)),
  }));
  useLayoutEffect(() => {
    if (copy) readyIdSV.set(copy.row.item.id);
  }, [copy, readyIdSV]);
  if (!copy) return null;
  return (
    <LiveView live={ghostStyle} style={styles.ghost}>
      <LiveView live={shadowStyle} style={[LIFTED_GROUND, { backgroundColor: setting.look.palette.pageColor }]} />
      {renderCopy(copy.row, setting)}
    </LiveView>
  );
});

const styles = StyleSheet.create({
  ghost: { position: 'absolute', zIndex: 999, top: 0, left: 0, right: 0, height: ROW_HEIGHT, pointerEvents: 'none' },
});
