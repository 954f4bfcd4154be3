import type { RefObject } from 'react';
import { StyleSheet, View } from 'react-native';
import type { SharedValue } from 'react-native-reanimated';
import type { RowSetting } from '../../daylist/faceProps';
import { type LiveStyle, LiveView } from '../../daylist/LiveView';
import { ROW_SURFACE } from '../../daylist/rowLook';
import { FILTERS_HEIGHT } from '../../ui/uiConstants';
import { DragGhost, type DragGhostHandle } from './DragGhost';
import { DropCover, type DropCoverHandle } from './DropCover';
import type { ListDrag } from './useListDrag';

interface RowGlowProps {
  flashSV: SharedValue<number>;
  /** Whether rows are being dragged or removed. The glow is hidden then, as the rows are not in their cells. */
  isBusy(): boolean;
  color: string;
}

/** The glow over a highlighted row. It lies in the row's cell, so it moves with the row. */
export function RowGlow({ flashSV, isBusy, color }: RowGlowProps) {
  const live: LiveStyle = { follows: [flashSV], now: () => ({ opacity: isBusy() ? 0 : flashSV.get() }) };
  return <LiveView live={live} style={[styles.glow, { backgroundColor: color }]} />;
}

interface RowCopiesProps {
  drag: ListDrag;
  ghost: RefObject<DragGhostHandle | null>;
  cover: RefObject<DropCoverHandle | null>;
  setting: RowSetting;
}

/** The copies of rows that a drag shows: the ghost under the finger, and the cover over moved rows. */
export function RowCopies({ drag, ghost, cover, setting }: RowCopiesProps) {
  return (
    <View style={styles.copies}>
      <DropCover
        ref={cover}
        coverStyle={drag.coverStyle}
        readySV={drag.coverReady}
        headerOffset={FILTERS_HEIGHT}
        setting={setting}
      />
      <DragGhost
        ref={ghost}
        ghostStyle={drag.ghostStyle}
        shadowStyle={drag.ghostShadowStyle}
        readyIdSV={drag.ghostReadyId}
        setting={setting}
      />
    </View>
  );
}

const styles = StyleSheet.create({
  glow: { ...ROW_SURFACE, pointerEvents: 'none' },
  /** Above the rows, but below everything else that lies over them. */
  copies: { ...StyleSheet.absoluteFill, zIndex: 0, overflow: 'hidden', pointerEvents: 'none' },
});
