import { memo, type RefObject, useEffect, useRef } from 'react';
import { useTranslation } from 'react-i18next';
import { StyleSheet, Text, View } from 'react-native';
import { COMPOSER_DOCK_PAD_BOTTOM } from '../composer/ComposerPill';
import type { MenuSurfaceTokens } from '../ui/sessionSurfaces';
import { MAX_FONT_MULTIPLIER, mono } from '../ui/typography';
import { MenuSwitch } from './MenuSwitch';
import { setSheetScrollerRect } from './sheetDrag';
import { TIME_WHEEL_ROW_HEIGHT, TimeWheel } from './TimeWheel';

/** High enough to show the middle row in full, and a part of the rows next to it. */
const WHEEL_HEIGHT = TIME_WHEEL_ROW_HEIGHT + 40;

interface ReminderStripProps {
  date: Date;
  isSet: boolean;
  tokens: MenuSurfaceTokens;
  onToggle(on: boolean): void;
  onPick(date: Date): void;
  /** The view that fills the sheet, from which the wheel's place is measured. */
  contentRef: RefObject<View | null>;
}

/** Tells the sheet where the wheel is, so that a finger there turns the wheel and does not drag the sheet. */
function useWheelPlace(contentRef: RefObject<View | null>) {
  const wheel = useRef<View>(null);
  useEffect(() => () => setSheetScrollerRect(null), []);
  const noteWheel = () => {
    if (contentRef.current)
      wheel.current?.measureLayout(contentRef.current as never, (x, y, width, height) =>
        setSheetScrollerRect({ x, y, width, height }),
      );
  };
  return { wheel, noteWheel };
}

/** Shows, and lets the user change, whether the item has a reminder and at what time. */
export const ReminderStrip = memo(function ReminderStrip(props: ReminderStripProps) {
  const { date, isSet, tokens } = props;
  const { t, i18n } = useTranslation();
  const { wheel, noteWheel } = useWheelPlace(props.contentRef);
  return (
    <View style={[styles.strip, { borderBottomColor: tokens.pressedOverlay }]}>
      <View style={styles.day} onLayout={noteWheel}>
        <MenuSwitch
          {...tokens}
          value={isSet}
          accessibilityLabel={t('actionMenu.reminder')}
          onValueChange={props.onToggle}
        />
        <Text
          numberOfLines={1}
          maxFontSizeMultiplier={MAX_FONT_MULTIPLIER}
          style={[mono(13, '500'), { color: tokens.inkMuted }]}
        >
          {date.toLocaleDateString(i18n.language, { day: 'numeric', month: 'short', year: 'numeric' })}
        </Text>
      </View>
      <View ref={wheel} onLayout={noteWheel}>
        <TimeWheel
          chip
          value={date}
          onChange={props.onPick}
          height={WHEEL_HEIGHT}
          ink={tokens.ink}
          bandColor={tokens.pressedOverlay}
          active={isSet}
          activeInk={tokens.accent}
          activeFill={tokens.onAccent}
        />
      </View>
    </View>
  );
});

const styles = StyleSheet.create({
  strip: {
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'center',
    gap: 48,
    paddingBottom: COMPOSER_DOCK_PAD_BOTTOM,
    borderBottomWidth: StyleSheet.hairlineWidth,
  },
  day: { flexShrink: 1, alignItems: 'flex-start', gap: 6 },
});
