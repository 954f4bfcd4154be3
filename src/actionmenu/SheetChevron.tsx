import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { StyleSheet, View } from 'react-native';
import Animated, { useAnimatedStyle } from 'react-native-reanimated';
import { countGesture, GESTURE } from '../store/gestures';
import { hapticImpact } from '../ui/haptics';
import { sheetFillSV } from '../ui/sessionSurfaces';
import { sheetDragSV, sheetExpandHeightSV } from '../ui/uiSharedValues';
import { MenuPress } from './MenuPress';
import { MENU_SMALL_PRESS_SCALE } from './menuPress';
import {
  chevronBendFor,
  chevronLiftFor,
  chevronTouchHeightFor,
  SHEET_CHEVRON_HEIGHT,
  SHEET_CHEVRON_SLOT,
  SHEET_CHEVRON_TOUCH_ABOVE,
  SHEET_CHEVRON_TOUCH_WIDTH,
  SHEET_CHEVRON_WIDTH,
} from './sheetChevron';
import { sheetGrabSV, toggleSheetExpanded } from './sheetDrag';
import { grabberScaleFor } from './sheetDragRules';

const BAR_WIDTH = SHEET_CHEVRON_WIDTH / 2 + SHEET_CHEVRON_HEIGHT / 2;

function Bar({ side }: { side: 'left' | 'right' }) {
  const turn = side === 'left' ? -1 : 1;
  const motion = useAnimatedStyle(() => ({
    backgroundColor: sheetFillSV.get()?.grabber ?? 'transparent',
    transform: [{ rotate: `${turn * chevronBendFor(sheetDragSV.get(), sheetExpandHeightSV.get())}deg` }],
  }));
  // Both bars turn about the middle of the chevron.
  const inner = SHEET_CHEVRON_HEIGHT / 2;
  const origin = side === 'left' ? BAR_WIDTH - inner : inner;
  return <Animated.View style={[styles.bar, { [side]: 0, transformOrigin: [origin, '50%', 0] }, motion]} />;
}

interface SheetChevronProps {
  /**
   * False without room under the tiles: the chevron is then invisible and takes no touches. Keyboards and screen
   * readers still reach it, since some actions show only once the sheet is pulled up.
   */
  fits: boolean;
  expanded: boolean;
  seat: number;
  bottomInset: number;
}

export function SheetChevron({ fits, expanded, seat, bottomInset }: SheetChevronProps) {
  const { t } = useTranslation();
  const place = useAnimatedStyle(() => ({ transform: [{ translateY: chevronLiftFor(sheetDragSV.get()) }] }));
  const scale = useAnimatedStyle(() => ({ transform: [{ scale: grabberScaleFor(sheetGrabSV.get()) }] }));
  const height = chevronTouchHeightFor(bottomInset);
  const [isFocused, setFocused] = useState(false);
  const onChevronPress = () => {
    hapticImpact('light');
    if (!expanded) countGesture(GESTURE.detailsChevron);
    toggleSheetExpanded();
  };
  return (
    <Animated.View
      pointerEvents={fits ? 'box-none' : 'none'}
      style={[styles.box, { top: seat - height, height, opacity: fits || isFocused ? 1 : 0 }, place]}
    >
      <MenuPress
        role="button"
        aria-label={t(expanded ? 'actionMenu.hideDetails' : 'actionMenu.showDetails')}
        aria-expanded={expanded}
        onPress={onChevronPress}
        onFocus={() => setFocused(true)}
        onBlur={() => setFocused(false)}
        pressedScale={MENU_SMALL_PRESS_SCALE}
        style={[styles.press, { height }]}
        faceStyle={styles.slot}
      >
        <Animated.View style={scale}>
          <View style={styles.chevron}>
            <Bar side="left" />
            <Bar side="right" />
          </View>
        </Animated.View>
      </MenuPress>
    </Animated.View>
  );
}

const styles = StyleSheet.create({
  box: { position: 'absolute', left: 0, right: 0, alignItems: 'center' },
  press: { width: SHEET_CHEVRON_TOUCH_WIDTH, paddingTop: SHEET_CHEVRON_TOUCH_ABOVE },
  slot: { height: SHEET_CHEVRON_SLOT, alignItems: 'center', justifyContent: 'center' },
  chevron: { width: SHEET_CHEVRON_WIDTH, height: SHEET_CHEVRON_HEIGHT },
  bar: {
    position: 'absolute',
    top: 0,
    width: BAR_WIDTH,
    height: SHEET_CHEVRON_HEIGHT,
    borderRadius: SHEET_CHEVRON_HEIGHT / 2,
  },
});
