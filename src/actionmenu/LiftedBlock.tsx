import { StyleSheet, Text, View, type ViewProps } from 'react-native';
import Animated, { useAnimatedStyle } from 'react-native-reanimated';
import { clamp } from '../lib/rubberBand';
import type { MenuSurfaceTokens } from '../ui/sessionSurfaces';
import { MAX_FONT_MULTIPLIER, mono, sans } from '../ui/typography';
import { sheetDragSV, sheetExpandHeightSV } from '../ui/uiSharedValues';
import { MenuTile } from './MenuTile';
import type { ActionMenuTile } from './menuTiles';
import type { SheetDetail } from './sheetDetails';
import { DETAIL_ROW_HEIGHT, DETAILS_SPACE } from './useSheetExpansion';

interface LiftedBlockProps {
  tiles: readonly ActionMenuTile[];
  details: readonly SheetDetail[];
  tokens: MenuSurfaceTokens;
  expanded: boolean;
  onTilesLayout: ViewProps['onLayout'];
}

/** The part of the sheet that appears when it is pulled up: the remaining tiles, and details of the edited row. */
export function LiftedBlock({ tiles, details, tokens, expanded, onTilesLayout }: LiftedBlockProps) {
  const shown = useAnimatedStyle(() => {
    const expand = sheetExpandHeightSV.get();
    return { opacity: expand > 0 ? clamp(-sheetDragSV.get() / expand, 0, 1) : 0 };
  });
  return (
    <Animated.View pointerEvents={expanded ? 'auto' : 'none'} aria-hidden={!expanded} style={shown}>
      <View style={styles.tiles} onLayout={onTilesLayout}>
        {tiles.map((tile) => (
          <MenuTile key={tile.key} tile={tile} tokens={tokens} />
        ))}
      </View>
      {details.length > 0 && (
        <View pointerEvents="none" style={[styles.details, { borderTopColor: tokens.pressedOverlay }]}>
          {details.map(({ key, label, value }) => (
            <View key={key} style={styles.row}>
              <Text
                numberOfLines={1}
                maxFontSizeMultiplier={MAX_FONT_MULTIPLIER}
                style={[mono(13, '500'), styles.line, { color: tokens.inkMuted }]}
              >
                {label}
              </Text>
              <Text
                numberOfLines={1}
                maxFontSizeMultiplier={MAX_FONT_MULTIPLIER}
                style={[sans(13, '500'), styles.line, styles.value, { color: tokens.ink }]}
              >
                {value}
              </Text>
            </View>
          ))}
        </View>
      )}
    </Animated.View>
  );
}

const styles = StyleSheet.create({
  tiles: { flexDirection: 'row', flexWrap: 'wrap', marginHorizontal: -3 },
  details: { marginTop: DETAILS_SPACE, paddingTop: DETAILS_SPACE, borderTopWidth: StyleSheet.hairlineWidth },
  row: { flexDirection: 'row', alignItems: 'center', gap: 16, height: DETAIL_ROW_HEIGHT },
  line: { lineHeight: 16 },
  value: { flex: 1, textAlign: 'right' },
});
