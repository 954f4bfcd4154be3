import type { RefObject } from 'react';
import { StyleSheet, View } from 'react-native';
import type { RowSetting } from '../../daylist/faceProps';
import { type LiveStyle, LiveView } from '../../daylist/LiveView';
import type { PressFeedback } from '../../daylist/pressFeedback';
import { PressTint } from '../../daylist/RowFlash';
import { ROW_SURFACE } from '../../daylist/rowLook';
import type { RowPalette } from '../../daylist/rowPalette';
import { FILTERS_HEIGHT, ROW_HEIGHT } from '../../ui/uiConstants';
import type { useRowGlow } from '../bodyMotion';
import { DragGhost, type DragGhostHandle } from './DragGhost';
import { DropCover, type DropCoverHandle } from './DropCover';
import type { ListDrag } from './useListDrag';

/** The glow stands over its row for as long as the rows stand still. */
function glowStyle({ slotSV, flashSV }: ReturnType<typeof useRowGlow>['values'], isBusy: () => boolean): LiveStyle {
  return {
    follows: [slotSV, flashSV],
    now: () => ({ top: slotSV.get() * ROW_HEIGHT, opacity: slotSV.get() < 0 || isBusy() ? 0 : flashSV.get() }),
  };
}

interface RowOverlaysProps {
  feedback: PressFeedback;
  glow: ReturnType<typeof useRowGlow>;
  isBusy(): boolean;
  palette: RowPalette;
}

/** Laid over the rows, with which they scroll: the tint of a press and the glow of a row that the user is shown. */
export function RowOverlays({ feedback, glow, isBusy, palette }: RowOverlaysProps) {
  return (
    <>
      <PressTint tint={feedback.pressTintSV} y={feedback.pressedTopSV} color={palette.pressTintColor} />
      <LiveView live={glowStyle(glow.values, isBusy)} style={[styles.glow, { backgroundColor: palette.flashColor }]} />
    </>
  );
}

interface RowCopiesProps {
  drag: ListDrag;
  ghost: RefObject<DragGhostHandle | null>;
  cover: RefObject<DropCoverHandle | null>;
  setting: RowSetting;
}

/** The copies of rows that a drag needs. */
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
  /** Over the rows, under all else that stands over them. */
  copies: { ...StyleSheet.absoluteFill, zIndex: 0, overflow: 'hidden', pointerEvents: 'none' },
});
