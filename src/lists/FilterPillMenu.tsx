import { useIsFocused } from '@react-navigation/native';
import { type ComponentType, type ReactNode, useCallback, useEffect, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { Pressable, ScrollView, StyleSheet, Text, useWindowDimensions, View, type ViewStyle } from 'react-native';
import Animated, {
  type SharedValue,
  useAnimatedStyle,
  useSharedValue,
  withSpring,
  withTiming,
} from 'react-native-reanimated';
import { scheduleOnRN } from 'react-native-worklets';
import { extraStyle } from '../daylist/styleExtras';
import type { List } from '../db/records';
import { monotonicNow } from '../lib/clock';
import { callKeyboard } from '../platform/callKeyboard';
import { listDisplayName } from '../store/listNames';
import { useIsResourceShared, useIsSharedWithMe, useIsViewerResource } from '../store/useSharingRights';
import { SHEET_HOST } from '../ui/BottomSheet';
import { hapticImpact } from '../ui/haptics';
import {
  CheckmarkIcon,
  ChevronIcon,
  CrossIcon,
  DragIcon,
  EditIcon,
  EyeIcon,
  EyeOffIcon,
  type IconProps,
  LockIcon,
  PlusIcon,
  SharedIcon,
  ShareIcon,
  SlidersIcon,
  SortIcon,
} from '../ui/icons';
import { AWAITING, useLayer } from '../ui/layer';
import { SPRING_SNAPPY } from '../ui/motion';
import { Portal } from '../ui/portal';
import { MAX_FONT_MULTIPLIER, sans } from '../ui/typography';
import { SCREEN_HEIGHT, SCREEN_WIDTH } from '../ui/uiConstants';
import { useTheme } from '../ui/useTheme';
import { PillCountDot } from './PillCountDot';
import { PillNewDot } from './pillMarks';
import {
  MENU_ROW_HEIGHT,
  markedSortChoice,
  menuPlaceFor,
  menuRowsFor,
  PILL_MENU_ADD_AFTER,
  PILL_MENU_DELETE,
  PILL_MENU_EDIT,
  PILL_MENU_RENAME,
  PILL_MENU_REORDER,
  PILL_MENU_SHARE,
  PILL_MENU_TOGGLE_HIDDEN,
  type PillMenuRequest,
  SORT_TEXT_KEYS,
  type SortChoice,
  sortChoicesFor,
} from './pillMenuRules';
import type { ListFilter } from './slidingIndicator';

/** Actions that open a sheet whose name field takes the focus. */
const BEGIN_WITH_NAME = [PILL_MENU_RENAME, PILL_MENU_ADD_AFTER];
/** Actions that open something with a backdrop of its own. The screen stays dim until that backdrop has appeared. */
const STAY_DIM = [...BEGIN_WITH_NAME, PILL_MENU_EDIT, PILL_MENU_REORDER, PILL_MENU_DELETE];

const BACKDROP_IN_MS = 120;
const CLOSE_MS = 110;
/** The chosen action waits this long, so that the menu can draw its last frame before the action opens a sheet. */
const ACTION_DELAY_MS = 120;
/** How long a closed menu's backdrop stays fully dim, until the sheet that follows has a backdrop of its own. */
const HANDOVER_MS = 200;
const FRAME_MS = 1000 / 60;
const LIFTED_SCALE = 1.07;
/**
 * When the menu switches between its actions and the sort modes, `progress` restarts at this value, for a small bounce.
 */
const PAGE_TURN = 0.82;

interface FilterPillMenuProps {
  /** Null keeps the menu closed. */
  menu: PillMenuRequest | null;
  canAdd: boolean;
  canReorder: boolean;
  canShare: boolean;
  /** This and `onSelectSort` are called after `onClose`. */
  onAction(list: List, action: number): void;
  /** `mode` is null when a shared list is to follow its owner's order again. */
  onSelectSort(filter: ListFilter, mode: string | null): void;
  onClose(): void;
}

/** The menu that a long press on a pill opens. It only reports the choice, which its host then carries out. */
export function FilterPillMenu({ menu, ...rest }: FilterPillMenuProps) {
  // A new key for each request, so that a pill's menu does not take over the state of one that is still closing.
  const [shown, setShown] = useState({ menu, key: 0 });
  const [isLeaving, setLeaving] = useState(false);
  const isCovered = !useIsFocused();
  const { colors } = useTheme();
  const backdrop = useSharedValue(0);
  const backdropMotion = useAnimatedStyle(() => ({ opacity: backdrop.get() }));
  if (shown.menu !== menu) setShown({ menu, key: shown.key + 1 });
  const isOver = !menu && !isLeaving;
  useEffect(() => {
    if (!isOver || !backdrop.get()) return;
    let frame = 0;
    let shownMs = 0;
    let last = monotonicNow();
    const handOver = (now: number) => {
      // Counts frames rather than time: on a slow phone the sheet that follows appears later, so the screen has to stay
      // dim for longer.
      shownMs += Math.min(Math.max(0, now - last), FRAME_MS);
      last = now;
      const left = 2 - shownMs / HANDOVER_MS;
      if (left < 1) backdrop.set(Math.max(0, left));
      if (left > 0) frame = requestAnimationFrame(handOver);
    };
    frame = requestAnimationFrame(handOver);
    return () => cancelAnimationFrame(frame);
  }, [isOver, backdrop]);
  return (
    <Portal host={SHEET_HOST}>
      <Animated.View
        style={[StyleSheet.absoluteFill, { backgroundColor: colors.backdrop }, backdropMotion]}
        pointerEvents="none"
      />
      {menu && <OpenMenu key={shown.key} {...{ menu, isCovered, backdrop }} onLeaving={setLeaving} {...rest} />}
      {/* Holds touches back until the chosen action has run: they may be meant for a sheet that this action opens. */}
      {isLeaving && <View style={StyleSheet.absoluteFill} {...AWAITING} />}
    </Portal>
  );
}

type OpenMenuProps = FilterPillMenuProps & {
  menu: PillMenuRequest;
  /** True once a link or a toast has opened another screen. The menu then closes, as it lies above all screens. */
  isCovered: boolean;
  /** Owned by `FilterPillMenu`, since the screen may stay dim after the open menu has unmounted. */
  backdrop: SharedValue<number>;
  /** True from the moment the menu begins to close until its choice has been carried out. */
  onLeaving(isLeaving: boolean): void;
};

function OpenMenu({ menu, isCovered, backdrop, onAction, onSelectSort, onClose, onLeaving, ...rights }: OpenMenuProps) {
  const { t } = useTranslation();
  const { colors } = useTheme();
  const { filter, isAll } = menu;
  const name = isAll ? t('common.all') : listDisplayName(filter as List, t);
  const [page, setPage] = useState(isAll ? 'sort' : 'actions');
  const progress = useSharedValue(0);
  const isClosing = useRef(false);
  const chosen = useRef<(() => void) | null>(null);
  // The finger that opened the menu is lifted over the menu's backdrop. Only a new press there may close the menu.
  const hasNewPress = useRef(false);

  const sharedWithMe = useIsSharedWithMe(isAll ? null : (filter as List));
  const hidden = !isAll && !!(filter as List).hiddenFromAll;
  const rows = menuRowsFor({ sharedWithMe, hidden, ...rights });
  const sortChoices = sortChoicesFor(menu);
  const rowCount = page === 'actions' ? rows.length + 1 : sortChoices.length + (isAll ? 0 : 1);

  useEffect(() => {
    progress.set(withSpring(1, SPRING_SNAPPY));
    backdrop.set(withTiming(1, { duration: BACKDROP_IN_MS }));
  }, [progress, backdrop]);

  const latestOnClose = useRef(onClose);
  useEffect(() => {
    latestOnClose.current = onClose;
  });
  const close = useCallback(
    (choice?: () => void, staysDim = false) => {
      if (isClosing.current) return;
      isClosing.current = true;
      chosen.current = choice ?? null;
      onLeaving(true);
      const finish = () => {
        latestOnClose.current();
        const run = chosen.current;
        chosen.current = null;
        const leave = () => {
          run?.();
          onLeaving(false);
        };
        if (run) setTimeout(leave, ACTION_DELAY_MS);
        else leave();
      };
      if (!staysDim) backdrop.set(withTiming(0, { duration: CLOSE_MS }));
      progress.set(
        withTiming(0, { duration: CLOSE_MS }, () => {
          'worklet';
          scheduleOnRN(finish);
        }),
      );
    },
    [progress, backdrop, onLeaving],
  );

  useLayer(true, close);
  useEffect(() => {
    if (isCovered) close();
  }, [isCovered, close]);

  const turnTo = (next: string) => {
    hapticImpact('light');
    setPage(next);
    progress.set(PAGE_TURN);
    progress.set(withSpring(1, SPRING_SNAPPY));
  };

  const cardMotion = useAnimatedStyle(() => cardStyleAt(progress.get()));
  const { fontScale } = useWindowDimensions();
  const place = menuPlaceFor(menu.anchor, rowCount, { width: SCREEN_WIDTH, height: SCREEN_HEIGHT }, fontScale);

  return (
    <View style={StyleSheet.absoluteFill} role="dialog" aria-modal aria-label={name}>
      <Pressable
        style={StyleSheet.absoluteFill}
        onPressIn={() => {
          hasNewPress.current = true;
        }}
        onPress={() => hasNewPress.current && close()}
        accessible={false}
        focusable={false}
      />
      <LiftedPill menu={menu} />
      <Animated.View
        role="menu"
        aria-label={name}
        style={[
          styles.card,
          place,
          { maxHeight: SCREEN_HEIGHT - 16, backgroundColor: colors.bgRaised, borderColor: colors.line3 },
          cardMotion,
        ]}
      >
        <ScrollView bounces={false}>
          {page === 'actions' ? (
            <ActionsPage
              menu={menu}
              rows={rows}
              onSort={() => turnTo('sort')}
              onChoose={(action) => {
                hapticImpact('light');
                if (BEGIN_WITH_NAME.includes(action)) callKeyboard();
                close(() => onAction(filter as List, action), STAY_DIM.includes(action));
              }}
            />
          ) : (
            <SortPage
              menu={menu}
              choices={sortChoices}
              onBack={() => turnTo('actions')}
              onChoose={(choice) => {
                hapticImpact('light');
                const isNew = choice !== markedSortChoice(menu);
                close(isNew ? () => onSelectSort(filter, choice === 'owner' ? null : choice) : undefined);
              }}
            />
          )}
        </ScrollView>
      </Animated.View>
    </View>
  );
}

/** A spring drives `progress`, so it may exceed 1. The opacity must not. */
function cardStyleAt(progress: number) {
  'worklet';
  return {
    opacity: Math.min(progress, 1),
    transform: [{ translateY: -6 * (1 - progress) }, { scale: 0.85 + 0.15 * progress }],
  };
}

function LiftedPill({ menu }: { menu: PillMenuRequest }) {
  const { t } = useTranslation();
  const { filter, anchor, isAll, initials, dotColor } = menu;
  const list = isAll ? null : (filter as List);
  const isViewer = useIsViewerResource(list?.id);
  const isShared = useIsResourceShared(list?.id);
  const Mark = isViewer ? LockIcon : isShared ? SharedIcon : null;
  return (
    <View
      pointerEvents="none"
      style={[styles.pill, { left: anchor.x, top: anchor.y, width: anchor.width, height: anchor.height }]}
    >
      <View style={[StyleSheet.absoluteFill, { borderRadius: anchor.height / 2, backgroundColor: menu.pillBg }]} />
      <PillCountDot color={dotColor} count={menu.count} />
      {!initials && Mark && <Mark size={12} color={dotColor} style={styles.pillMark} />}
      {!initials && list?.hiddenFromAll && <EyeOffIcon size={13} color={dotColor} style={styles.pillMark} />}
      <Text
        style={[styles.pillLabel, { color: menu.labelColor }]}
        numberOfLines={1}
        maxFontSizeMultiplier={MAX_FONT_MULTIPLIER}
      >
        {initials ?? (isAll ? t('common.all') : listDisplayName(list, t))}
      </Text>
      {list && <PillNewDot color={dotColor} shown={menu.isNew} />}
    </View>
  );
}

type Icon = ComponentType<IconProps>;

const ACTION_ICONS: Record<number, Icon> = {
  [PILL_MENU_RENAME]: EditIcon,
  [PILL_MENU_EDIT]: SlidersIcon,
  [PILL_MENU_SHARE]: ShareIcon,
  [PILL_MENU_REORDER]: DragIcon,
  [PILL_MENU_ADD_AFTER]: PlusIcon,
  [PILL_MENU_DELETE]: CrossIcon,
};

interface ActionsPageProps {
  menu: PillMenuRequest;
  rows: ReturnType<typeof menuRowsFor>;
  onSort(): void;
  onChoose(action: number): void;
}

function ActionsPage({ menu, rows, onSort, onChoose }: ActionsPageProps) {
  const { t } = useTranslation();
  const { colors } = useTheme();
  const isHidden = !!(menu.filter as List).hiddenFromAll;
  const marked = SORT_TEXT_KEYS[markedSortChoice(menu) as SortChoice];
  return (
    <>
      <Row icon={SortIcon} label={t('filterMenu.sort')} onPress={onSort} isFirst>
        <RowText color={colors.textDim} style={styles.sortMode}>
          {marked && t(marked)}
        </RowText>
        <ChevronIcon size={16} color={colors.textDim} />
      </Row>
      {rows.map(({ action, textKey, disabled }) => (
        <Row
          key={action}
          icon={action === PILL_MENU_TOGGLE_HIDDEN ? (isHidden ? EyeIcon : EyeOffIcon) : ACTION_ICONS[action]}
          label={t(textKey)}
          color={action === PILL_MENU_DELETE ? colors.menuDestructive : undefined}
          disabled={disabled}
          onPress={() => onChoose(action)}
        />
      ))}
    </>
  );
}

interface SortPageProps {
  menu: PillMenuRequest;
  choices: SortChoice[];
  onBack(): void;
  onChoose(choice: SortChoice): void;
}

function SortPage({ menu, choices, onBack, onChoose }: SortPageProps) {
  const { t } = useTranslation();
  const { colors } = useTheme();
  const marked = markedSortChoice(menu);
  return (
    <>
      {!menu.isAll && (
        <Row icon={BackIcon} label={t('filterMenu.sort')} color={colors.textDim} onPress={onBack} isFirst />
      )}
      {choices.map((choice, index) => (
        <Row
          key={choice}
          label={t(SORT_TEXT_KEYS[choice])}
          checked={choice === marked}
          onPress={() => onChoose(choice)}
          isFirst={menu.isAll && index === 0}
        >
          {choice === marked && <CheckmarkIcon size={16} color={colors.text} />}
        </Row>
      ))}
    </>
  );
}

const BackIcon: Icon = (props) => <ChevronIcon {...props} style={styles.pointsBack} />;

interface RowProps {
  icon?: Icon;
  label: string;
  color?: string;
  disabled?: boolean;
  checked?: boolean;
  /** Whether this is the menu's first row, which has no line above it. */
  isFirst?: boolean;
  onPress(): void;
  children?: ReactNode;
}

function Row({ icon: Icon, label, color, disabled = false, checked, isFirst, onPress, children }: RowProps) {
  const { colors } = useTheme();
  const ink = color ?? colors.text;
  return (
    <Pressable
      role={checked === undefined ? 'menuitem' : 'radio'}
      aria-checked={checked}
      disabled={disabled}
      onPress={onPress}
      style={({ pressed }) => [
        styles.row,
        !isFirst && { borderTopWidth: StyleSheet.hairlineWidth, borderTopColor: colors.line3 },
        pressed && { backgroundColor: colors.highlight },
      ]}
    >
      <View style={[styles.rowFace, disabled && styles.disabled]}>
        {Icon && <Icon size={18} color={ink} />}
        <RowText color={ink} style={[styles.rowLabel, !children && styles.aloneLabel]}>
          {label}
        </RowText>
        {children}
      </View>
    </Pressable>
  );
}

function RowText({ color, style, children }: { color: string; style: object; children: ReactNode }) {
  return (
    <Text style={[sans(16), { color }, style]} numberOfLines={1} maxFontSizeMultiplier={MAX_FONT_MULTIPLIER}>
      {children}
    </Text>
  );
}

const styles = StyleSheet.create({
  pill: {
    position: 'absolute',
    flexDirection: 'row',
    alignItems: 'center',
    paddingLeft: 15,
    // This copy of a pill has one point less padding than the pill itself, so that rounding does not cut off the name.
    paddingRight: 14,
    transform: [{ scale: LIFTED_SCALE }],
    // Gives the copy a compositor layer of its own. Otherwise a dark box would show in its corners.
    ...extraStyle<ViewStyle>({ willChange: 'transform' }),
  },
  // Without a position, the icon would lie under the pill's fill.
  pillMark: { marginRight: 6, position: 'relative' },
  pillLabel: { ...sans(13, '600'), flexShrink: 1 },
  card: {
    position: 'absolute',
    borderRadius: 14,
    borderWidth: 1,
    overflow: 'hidden',
    boxShadow: '0 8px 24px rgba(0,0,0,0.25)',
  },
  row: { height: MENU_ROW_HEIGHT, paddingHorizontal: 16, justifyContent: 'center' },
  rowFace: { flexDirection: 'row', alignItems: 'center', gap: 12 },
  rowLabel: { flexGrow: 1, flexShrink: 0 },
  aloneLabel: { flexShrink: 1 },
  // The negative margins make room for the names of the sort modes. Most of them would be cut off otherwise.
  sortMode: { ...sans(13), flexShrink: 1, marginLeft: -6, marginRight: -8 },
  disabled: { opacity: 0.35 },
  pointsBack: { transform: [{ rotate: '180deg' }] },
});
