import { type ReactNode, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { ROW_HEIGHT } from '../ui/uiConstants';
import { useTheme } from '../ui/useTheme';
import { type PanelFit, panelFit } from './daySkyModel';

/** The smallest scale at which the panel's rows are easy to read. Only very short screens need an even smaller one. */
const MIN_SCALE = 44 / ROW_HEIGHT;
const RADIUS = 28;

interface DemoPanelProps {
  height: number;
  /** The least height of sky to leave above the panel. */
  band?: number;
  /** Receives the panel's top edge after each layout. */
  onHorizon?: (y: number) => void;
  onWidth: (width: number) => void;
  children: ReactNode;
}

/** The small copy of the app that a story plays in; it fits itself into the room above the card. */
export function DemoPanel({ height, band, onHorizon, onWidth, children }: DemoPanelProps) {
  const { top } = useSafeAreaInsets();
  const { colors } = useTheme();
  const [fit, setFit] = useState<PanelFit | null>(null);
  return (
    <View
      style={styles.room}
      onLayout={({ nativeEvent: { layout } }) => {
        const roomBottom = layout.y + layout.height;
        const next = panelFit({ top, roomTop: layout.y, roomBottom, height, minScale: MIN_SCALE, band });
        setFit(next);
        onWidth(layout.width);
        onHorizon?.(next.y);
      }}
    >
      <View
        style={[
          styles.panel,
          { height, backgroundColor: colors.bgRaised },
          fit && { transform: [{ translateY: fit.shift }, { scale: fit.scale }] },
        ]}
      >
        {children}
      </View>
    </View>
  );
}

const styles = StyleSheet.create({
  room: { flex: 1, alignSelf: 'stretch', justifyContent: 'center' },
  panel: { borderRadius: RADIUS, overflow: 'hidden', transformOrigin: 'top' },
});
