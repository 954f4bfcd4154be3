import { type ReactNode, type Ref, type RefObject, useImperativeHandle, useLayoutEffect, useRef } from 'react';
import { useTranslation } from 'react-i18next';
import { StyleSheet, Text, TextInput, View } from 'react-native';
import Animated, { useAnimatedStyle, useSharedValue, withSpring } from 'react-native-reanimated';
import { device } from '../platform/device';
import { withAlpha } from '../ui/colorContrast';
import { hapticImpact } from '../ui/haptics';
import { CrossIcon } from '../ui/icons';
import { SPRING_SNAPPY } from '../ui/motion';
import type { MenuSurfaceTokens } from '../ui/sessionSurfaces';
import { MAX_FONT_MULTIPLIER, mono, userText } from '../ui/typography';
import { paneInputBottomSV, paneInputTagSV } from '../ui/uiSharedValues';
import { MenuPress } from './MenuPress';
import { MENU_SMALL_PRESS_SCALE } from './menuPress';

const FOCUS_SPRING = { ...SPRING_SNAPPY, overshootClamping: true };

export interface PaneTextFieldHandle {
  focus(): void;
  blur(): void;
}

interface PaneTextFieldProps {
  ref?: Ref<PaneTextFieldHandle>;
  label: string;
  value: string;
  onChangeText(text: string): void;
  placeholder: string;
  maxLength: number;
  tokens: MenuSurfaceTokens;
  /** Shown before the text. */
  leading?: ReactNode;
  /** The view that fills the sheet, from which the field's place is measured. */
  paneRootRef: RefObject<View | null>;
}

/** Tells the sheet which input this is and where it ends, so that the sheet keeps it above the keyboard. */
function useSheetPlace(input: RefObject<TextInput | null>, paneRootRef: RefObject<View | null>) {
  const box = useRef<View>(null);
  // A layout effect, as the keyboard may appear before `onLayout`. The sheet must know this input by then: it closes
  // when the keyboard appears for an unknown one.
  useLayoutEffect(() => {
    paneInputTagSV.set(device().keyboard?.tagOf(input.current) ?? 0);
    return () => {
      paneInputTagSV.set(0);
      paneInputBottomSV.set(0);
    };
  }, [input]);
  const publish = () => {
    const root = paneRootRef.current;
    if (root) box.current?.measureLayout(root as never, (_x, y, _width, height) => paneInputBottomSV.set(y + height));
  };
  return { box, publish };
}

export function PaneTextField({ ref, label, value, tokens, leading, paneRootRef, ...props }: PaneTextFieldProps) {
  const { t } = useTranslation();
  const { ink, inkMuted } = tokens;
  const input = useRef<TextInput>(null);
  const { box, publish } = useSheetPlace(input, paneRootRef);
  useImperativeHandle(ref, () => ({
    focus: () => input.current?.focus(),
    blur: () => input.current?.blur(),
  }));
  const focused = useSharedValue(0);
  const ring = useAnimatedStyle(() => ({ opacity: focused.get() }));
  return (
    <>
      <Text maxFontSizeMultiplier={MAX_FONT_MULTIPLIER} style={[mono(13, '500'), styles.label, { color: inkMuted }]}>
        {label}
      </Text>
      <View
        ref={box}
        style={[styles.box, { borderColor: tokens.divider, backgroundColor: tokens.raisedSurfaceSolid }]}
        onLayout={publish}
      >
        {leading && <View pointerEvents="none">{leading}</View>}
        <TextInput
          ref={input}
          style={[userText(17), styles.input, { color: ink }]}
          value={value}
          onChangeText={props.onChangeText}
          placeholder={props.placeholder}
          placeholderTextColor={inkMuted}
          selectionColor={ink}
          cursorColor={ink}
          maxLength={props.maxLength}
          maxFontSizeMultiplier={MAX_FONT_MULTIPLIER}
          enterKeyHint="done"
          aria-label={label}
          onFocus={() => focused.set(withSpring(1, FOCUS_SPRING))}
          onBlur={() => focused.set(withSpring(0, FOCUS_SPRING))}
        />
        {value !== '' && (
          <MenuPress
            role="button"
            aria-label={t('common.clearText')}
            hitSlop={8}
            pressedScale={MENU_SMALL_PRESS_SCALE}
            faceStyle={styles.clear}
            onPress={() => {
              hapticImpact('light');
              props.onChangeText('');
              input.current?.focus();
            }}
          >
            <View style={[styles.clearDisc, { backgroundColor: withAlpha(ink, 0.12) }]}>
              <CrossIcon size={14} color={inkMuted} />
            </View>
          </MenuPress>
        )}
        <Animated.View pointerEvents="none" style={[styles.ring, { borderColor: ink }, ring]} />
      </View>
    </>
  );
}

const EDGE = -StyleSheet.hairlineWidth;

const styles = StyleSheet.create({
  label: { lineHeight: 16, marginTop: 14, marginBottom: 6, marginLeft: 4 },
  box: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 10,
    height: 48,
    paddingLeft: 14,
    paddingRight: 8,
    borderRadius: 14,
    borderWidth: StyleSheet.hairlineWidth,
  },
  input: { flex: 1, minWidth: 0, height: 48, padding: 0, outlineStyle: 'solid', outlineWidth: 0 },
  clear: { height: 48, paddingHorizontal: 4, justifyContent: 'center' },
  clearDisc: { width: 22, height: 22, borderRadius: 11, alignItems: 'center', justifyContent: 'center' },
  ring: {
    position: 'absolute',
    top: EDGE,
    left: EDGE,
    right: EDGE,
    bottom: EDGE,
    borderRadius: 14,
    borderWidth: 1.5,
  },
});
