import { useEffect, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { Pressable, ScrollView, StyleSheet, Text, View } from 'react-native';
import Animated, { useAnimatedStyle, useSharedValue, withSpring } from 'react-native-reanimated';
import { useSelector } from 'react-redux';
import { sortKeyAtEnd } from '../db/listOrder';
import type { List } from '../db/records';
import { getCurrentDateTimeString } from '../lib/dates';
import { newId } from '../lib/ids';
import { pickPlaceholder } from '../lists/newList';
import { getState } from '../store/access';
import { firstUnusedPresetColor, PRESET_COLORS } from '../store/listNames';
import type { RootState } from '../store/state';
import { withAlpha } from '../ui/colorContrast';
import { hapticImpact, hapticSelection } from '../ui/haptics';
import { SPRING_SNAPPY } from '../ui/motion';
import type { MenuSurfaceTokens } from '../ui/sessionSurfaces';
import { MAX_FONT_MULTIPLIER, sans } from '../ui/typography';
import { useReduceMotion } from '../ui/useReduceMotion';
import { keepsDraft, useBarPrefill } from './barPrefill';
import { MenuSwitch } from './MenuSwitch';
import { pressScaleFor } from './menuPress';
import { PaneHeader } from './PaneHeader';
import { PaneTextField, type PaneTextFieldHandle } from './PaneTextField';
import { useMenuPress } from './useMenuPress';

const NAME_LIMIT = 60;
const SWATCH_SIZE = 32;
const SWATCH_PRESS_SCALE = 0.9;
const RING_REACH = 5;
const EDGE_ALPHA = 0.2;

interface SwatchProps {
  color: string;
  index: number;
  isChosen: boolean;
  edge: string;
  onChoose(color: string): void;
}

function Swatch({ color, index, isChosen, edge, onChoose }: SwatchProps) {
  const { t } = useTranslation();
  const { press, handlers, reduceMotion } = useMenuPress(() => onChoose(color));
  const face = useAnimatedStyle(
    () => ({ transform: [{ scale: pressScaleFor(press.get(), SWATCH_PRESS_SCALE, reduceMotion) }] }),
    [reduceMotion],
  );
  return (
    <Pressable
      role="radio"
      aria-checked={isChosen}
      aria-label={t('newListPane.colorA11y', { index: index + 1, count: PRESET_COLORS.length })}
      hitSlop={6}
      {...handlers}
    >
      <Animated.View style={[styles.swatch, { backgroundColor: color, borderColor: edge }, face]} />
    </Pressable>
  );
}

interface SwatchesProps {
  chosen: string;
  tokens: MenuSurfaceTokens;
  onChoose(color: string): void;
}

/** The colours to choose from. A ring marks the chosen one and slides to the next. */
function Swatches({ chosen, tokens, onChoose }: SwatchesProps) {
  const reduceMotion = useReduceMotion();
  const [width, setWidth] = useState(0);
  const ringX = useSharedValue(0);
  const isPlaced = useRef(false);
  const target = (Math.max(0, PRESET_COLORS.indexOf(chosen)) * (width - SWATCH_SIZE)) / (PRESET_COLORS.length - 1);
  useEffect(() => {
    if (!width) return;
    ringX.set(isPlaced.current && !reduceMotion ? withSpring(target, SPRING_SNAPPY) : target);
    isPlaced.current = true;
  }, [width, target, reduceMotion, ringX]);

  const ring = useAnimatedStyle(() => ({ transform: [{ translateX: ringX.get() }] }));
  const edge = withAlpha(tokens.ink, EDGE_ALPHA);
  return (
    <View role="radiogroup" style={styles.swatches} onLayout={(event) => setWidth(event.nativeEvent.layout.width)}>
      {width > 0 && <Animated.View pointerEvents="none" style={[styles.ring, { borderColor: tokens.ink }, ring]} />}
      {PRESET_COLORS.map((color, index) => (
        <Swatch key={color} color={color} index={index} isChosen={color === chosen} edge={edge} onChoose={onChoose} />
      ))}
    </View>
  );
}

export interface FormPaneProps {
  tokens: MenuSurfaceTokens;
  sideMargin: number;
  bottomInset: number;
  onBack(): void;
}

interface NewListPaneProps extends FormPaneProps {
  onCreate(list: List, options: { keepDraft: boolean }): void;
}

/** The form for a new list. Its name begins with the text typed in the composer. */
export function NewListPane({ tokens, sideMargin, bottomInset, onBack, onCreate }: NewListPaneProps) {
  const { t } = useTranslation();
  const prefill = useBarPrefill(NAME_LIMIT);
  const lists = useSelector((state: RootState) => state.lists.lists);
  const [placeholder] = useState(pickPlaceholder);
  const [name, setName] = useState(prefill.text);
  const [color, setColor] = useState(() => firstUnusedPresetColor(lists));
  const [showsInAll, setShowsInAll] = useState(true);
  const paneRootRef = useRef<View>(null);
  const field = useRef<PaneTextFieldHandle>(null);

  const choose = (chosen: string) => {
    if (chosen === color) return;
    hapticSelection();
    setColor(chosen);
  };
  const back = () => {
    field.current?.blur();
    onBack();
  };
  const create = () => {
    field.current?.blur();
    const used = name.trim() || placeholder;
    const list: List = {
      id: newId(),
      list: used,
      color,
      hiddenFromAll: !showsInAll,
      sortKey: sortKeyAtEnd(getState().lists.lists),
      sortKeyUpdatedAt: getCurrentDateTimeString(),
    };
    onCreate(list, { keepDraft: keepsDraft(prefill, used) });
  };

  const { ink, inkMuted } = tokens;
  return (
    <View ref={paneRootRef} style={styles.pane}>
      <PaneHeader
        title={t('newListPane.title')}
        actionLabel={t('newListPane.create')}
        onBack={back}
        onAction={create}
        tokens={tokens}
      />
      <ScrollView
        contentContainerStyle={{ paddingHorizontal: sideMargin, paddingBottom: 8 + bottomInset }}
        showsVerticalScrollIndicator={false}
        keyboardShouldPersistTaps="always"
      >
        <PaneTextField
          ref={field}
          label={t('newListPane.nameLabel')}
          value={name}
          onChangeText={setName}
          placeholder={placeholder}
          maxLength={NAME_LIMIT}
          tokens={tokens}
          leading={<View style={[styles.dot, { backgroundColor: color, borderColor: withAlpha(ink, EDGE_ALPHA) }]} />}
          paneRootRef={paneRootRef}
        />
        <Swatches chosen={color} tokens={tokens} onChoose={choose} />
        <View style={[styles.switchRow, { borderTopColor: tokens.pressedOverlay }]}>
          <View style={styles.words}>
            <Text maxFontSizeMultiplier={MAX_FONT_MULTIPLIER} style={[sans(16, '500'), { color: ink }]}>
              {t('newListPane.showInAll')}
            </Text>
            <Text
              maxFontSizeMultiplier={MAX_FONT_MULTIPLIER}
              style={[sans(13, '500'), styles.hint, { color: inkMuted }]}
            >
              {t('newListPane.showInAllHint')}
            </Text>
          </View>
          <MenuSwitch
            {...tokens}
            value={showsInAll}
            accessibilityLabel={t('newListPane.showInAll')}
            onValueChange={(shows) => {
              hapticImpact('light');
              setShowsInAll(shows);
            }}
          />
        </View>
      </ScrollView>
    </View>
  );
}

const styles = StyleSheet.create({
  pane: { flex: 1, width: '100%' },
  dot: { width: 12, height: 12, borderRadius: 6, borderWidth: StyleSheet.hairlineWidth },
  swatches: { flexDirection: 'row', justifyContent: 'space-between', height: SWATCH_SIZE, marginTop: 20 },
  swatch: {
    width: SWATCH_SIZE,
    height: SWATCH_SIZE,
    borderRadius: SWATCH_SIZE / 2,
    borderWidth: StyleSheet.hairlineWidth,
  },
  ring: {
    position: 'absolute',
    top: -RING_REACH,
    left: -RING_REACH,
    width: SWATCH_SIZE + 2 * RING_REACH,
    height: SWATCH_SIZE + 2 * RING_REACH,
    borderRadius: SWATCH_SIZE / 2 + RING_REACH,
    borderWidth: 2,
  },
  switchRow: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 16,
    marginTop: 6 + 16,
    paddingTop: 12,
    borderTopWidth: StyleSheet.hairlineWidth,
  },
  words: { flex: 1 },
  hint: { lineHeight: 16 },
});
