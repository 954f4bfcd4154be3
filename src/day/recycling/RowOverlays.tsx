import { StyleSheet } from 'react-native';
import { type LiveStyle, LiveView } from '../../daylist/LiveView';
import type { PressFeedback } from '../../daylist/pressFeedback';
import { PressTint } from '../../daylist/RowFlash';
import { ROW_SURFACE } from '../../daylist/rowLook';
import type { RowPalette } from '../../daylist/rowPalette';
import { ROW_HEIGHT } from '../../ui/uiConstants';
import type { useRowGlow } from '../bodyMotion';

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

const styles = StyleSheet.create({
  glow: { ...ROW_SURFACE, pointerEvents: 'none' },
});
