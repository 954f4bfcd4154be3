import { type ComponentType, useEffect } from 'react';
import { useTranslation } from 'react-i18next';
import { Pressable, StyleSheet } from 'react-native';
import Animated, { useAnimatedStyle, useSharedValue, withSpring } from 'react-native-reanimated';
import { useSelector } from 'react-redux';
import { slotActionLabelKey } from '../db/composerSlots';
import { getStore } from '../store/access';
import { countGesture, quickActionCounter } from '../store/gestures';
import { composerSessionOf } from '../store/sessionSelectors';
import { setNewTaskPosition } from '../store/settingsSlice';
import type { RootState } from '../store/state';
import { hapticImpact } from '../ui/haptics';
import {
  ArrowToLineIcon,
  BookmarkIcon,
  CameraIcon,
  ClockIcon,
  type IconProps,
  ListIcon,
  NoteIcon,
  PaperclipIcon,
  PersonIcon,
  PhotosIcon,
} from '../ui/icons';
import { SPRING_SNAPPY } from '../ui/motion';
import { useTheme } from '../ui/useTheme';
import { useComposerActions, useQuickActionAvailability } from './composerActions';

const GLYPHS: Record<string, ComponentType<IconProps>> = {
  newTaskPosition: ArrowToLineIcon,
  setReminder: ClockIcon,
  camera: CameraIcon,
  gallery: PhotosIcon,
  attach: PaperclipIcon,
  newNote: NoteIcon,
  addBookmark: BookmarkIcon,
  newList: ListIcon,
  assign: PersonIcon,
};
const GLYPH_SIZE = 22;
/** While the arrow that shows where new tasks go flips over, it is off centre by at most this many points. */
const FLIP_SWING = 2;

/** `flip` runs from 0, pointing up, to 1, pointing down. */
function flipStyleFor(flip: number) {
  'worklet';
  const swing = FLIP_SWING * (1 - Math.abs(2 * flip - 1));
  return { transform: [{ translateY: flip < 0.5 ? -swing : swing }, { rotate: `${flip * 180}deg` }] };
}

interface RowQuickActionProps {
  color?: string;
  /** Stays mounted while the action is not available. */
  keepMounted?: boolean;
  /** The view around this button shows and hides it, so it stays opaque itself. */
  seenBySlot?: boolean;
}

/** The quick action: the one action that the user has chosen in the settings for the composer's right end. */
export function RowQuickAction({ color, keepMounted = false, seenBySlot = false }: RowQuickActionProps) {
  const { t } = useTranslation();
  const { icon } = useTheme().colors;
  const { action, available } = useQuickActionAvailability();
  const { handlers } = useComposerActions();
  const atBottom = useSelector((state: RootState) => state.settings.newTaskPosition === 'bottom');
  const flip = useSharedValue(atBottom ? 1 : 0);
  useEffect(() => {
    flip.set(withSpring(atBottom ? 1 : 0, SPRING_SNAPPY));
  }, [atBottom, flip]);
  const turns = action === 'newTaskPosition';
  const motion = useAnimatedStyle(() => flipStyleFor(turns ? flip.get() : 0));

  const press = () => {
    const store = getStore();
    if (!available || !store || !composerSessionOf(store.getState().nonPersistent)) return;
    countGesture(quickActionCounter(action));
    if (action === 'newTaskPosition') {
      hapticImpact('light');
      store.dispatch(setNewTaskPosition(store.getState().settings.newTaskPosition === 'bottom' ? 'top' : 'bottom'));
    } else if (action !== 'none') {
      hapticImpact('medium');
      handlers[action]();
    }
  };

  const Glyph = GLYPHS[action];
  if (!Glyph || (!available && !keepMounted)) return null;
  const ink = color ?? icon;
  return (
    <Pressable
      onPress={press}
      hitSlop={{ top: 10, bottom: 10, left: 8, right: 8 }}
      accessibilityRole="button"
      accessibilityLabel={t(slotActionLabelKey(action))}
      aria-hidden={!available}
      disabled={!available}
      // No `pointerEvents` while available: "auto" would take touches even where the view around it takes none.
      style={[styles.box, !available && styles.takesNoTouch, { opacity: available || seenBySlot ? 1 : 0 }]}
    >
      <Animated.View style={motion}>
        <Glyph size={GLYPH_SIZE} color={ink} stroke={ink} />
      </Animated.View>
    </Pressable>
  );
}

const styles = StyleSheet.create({
  box: { width: 32, height: 40, alignItems: 'center', justifyContent: 'center' },
  takesNoTouch: { pointerEvents: 'none' },
});
