import {
  Easing,
  type SharedValue,
  useAnimatedReaction,
  useAnimatedStyle,
  useDerivedValue,
  useSharedValue,
  withTiming,
} from 'react-native-reanimated';
import { keyboardFallFollowed, keyboardInPlaceSV, keyboardLentSV } from '../composer/keyboardMotion';
import { dockAboveSheet } from '../composer/sessionEntrance';
import { SCRIM_FADE_MS } from '../ui/motion';
import {
  actionMenuHeightSV,
  COMPOSER_FIELD_FLAP,
  composerFieldSV,
  composerFocusedSV,
  composerMenuVisibleSV,
  currentlyEditingTaskIdSV,
  flapProgressSV,
  keyboardHeightSV,
  keyboardInteractiveSV,
  keyboardSettledHeightSV,
  keyboardTargetSV,
  liveKeyboardHeightSV,
  scheduleSheetOpenSV,
  sheetDragSV,
  sheetStandInSV,
} from '../ui/sharedValues';
import { useTheme } from '../ui/theme';

const GLIDE = { duration: 250, easing: Easing.out(Easing.cubic) };
/** A height this little above the announced one belongs to the glide that is under way. */
const GLIDE_SLACK = 0.5;
/** Above the action sheet and the overlays, or under the scrim. */
const DOCK_LAYERS = { raised: 1002, resting: 60 };

/** 1 while the screen is darkened for what is written or edited; `takesTouches` is 1 unless only a field has the focus. */
export function useSessionShown() {
  // Reactions hear only of the values that they read themselves, not of those read by functions that they call.
  const takesTouches = useDerivedValue<number>(() =>
    composerMenuVisibleSV.get() === 1 || currentlyEditingTaskIdSV.get() !== null || scheduleSheetOpenSV.get() === 1
      ? 1
      : 0,
  );
  const shows = useDerivedValue<number>(() => (composerFocusedSV.get() === 1 || takesTouches.get() === 1 ? 1 : 0));
  return { shows, takesTouches };
}

/** Carries the docked composer on top of the keyboard, or of the sheet that stands in for it. */
function useComposerRow(insetBottom: number): SharedValue<number> {
  const rowSV = useSharedValue(0);
  /** The height that the row last followed. */
  const lastSV = useSharedValue(0);
  /** 1 while the row glides toward a lower keyboard ahead of its frames. */
  const earlyGlideSV = useSharedValue(0);

  useAnimatedReaction(
    () => ({
      live: liveKeyboardHeightSV.get(),
      settled: keyboardSettledHeightSV.get(),
      announced: keyboardHeightSV.get(),
      sheetOpen: scheduleSheetOpenSV.get() === 1,
      sheetHeight: actionMenuHeightSV.get(),
      falls: keyboardFallFollowed(keyboardTargetSV.get(), keyboardLentSV.get()),
      active:
        !!(composerMenuVisibleSV.get() || composerFocusedSV.get()) && composerFieldSV.get() !== COMPOSER_FIELD_FLAP,
      interactive: !!(keyboardInteractiveSV.get() || keyboardInPlaceSV.get()),
    }),
    ({ live, settled, announced, sheetOpen, sheetHeight, falls, active, interactive }) => {
      const seat = (height: number) => -Math.max(0, height - insetBottom);
      const last = lastSV.get();
      const snap = (height: number) => {
        earlyGlideSV.set(0);
        rowSV.set(seat(height));
      };
      const glide = (height: number) => {
        earlyGlideSV.set(0);
        rowSV.set(withTiming(seat(height), GLIDE));
      };

      if (!active) {
        lastSV.set(0);
        if (rowSV.get() === 0) earlyGlideSV.set(0);
        else if (rowSV.get() < -0.5 && live > 1) snap(live);
        else glide(0);
        return;
      }
      if (interactive && live > 1 && !sheetOpen) {
        lastSV.set(live);
        snap(live);
      } else if (!sheetOpen && live <= 1 && announced > 1 && last > announced) {
        lastSV.set(announced);
        earlyGlideSV.set(1);
        rowSV.set(
          withTiming(seat(announced), GLIDE, (finished) => {
            if (finished) earlyGlideSV.set(0);
          }),
        );
      } else if (!sheetOpen && live > 1) {
        if (live >= last) {
          if (earlyGlideSV.get() && live <= last + GLIDE_SLACK) return;
          lastSV.set(live);
          snap(live);
        } else if (falls) {
          lastSV.set(live);
          snap(live);
        } else if (settled >= 0) {
          lastSV.set(live);
          glide(live);
        } else snap(last);
      } else if (last > 0) {
        const height = sheetOpen ? Math.max(sheetHeight, last) : last;
        lastSV.set(height);
        glide(height);
      } else if (sheetOpen && sheetHeight > 0) {
        lastSV.set(sheetHeight);
        glide(sheetHeight);
      }
    },
  );
  return rowSV;
}

export function useDockMotion(insetBottom: number) {
  const rowSV = useComposerRow(insetBottom);
  const raisedSV = useSharedValue(0);
  useAnimatedReaction(
    () =>
      dockAboveSheet({
        flapHolds: composerFieldSV.get() === COMPOSER_FIELD_FLAP,
        session: composerMenuVisibleSV.get() === 1,
        kb: liveKeyboardHeightSV.get(),
        standIn: sheetStandInSV.get(),
        flap: flapProgressSV.get(),
      }),
    (raised) => {
      if (raised >= 0 && raised !== raisedSV.get()) raisedSV.set(raised);
    },
  );
  return {
    rowStyle: useAnimatedStyle(() => ({ transform: [{ translateY: rowSV.get() + sheetDragSV.get() }] })),
    layerStyle: useAnimatedStyle(() => ({ zIndex: raisedSV.get() ? DOCK_LAYERS.raised : DOCK_LAYERS.resting })),
  };
}

/** The screen darkens while something is written or edited; the calendar too, except while a day is picked. */
export function useScrimOpacities(showsSV: SharedValue<number>, pickModeSV: SharedValue<number>) {
  const { dark } = useTheme();
  const alpha = dark ? 0.7 : 0.5;
  const scrimSV = useSharedValue(0);
  const calendarDimSV = useSharedValue(0);
  useAnimatedReaction(
    () => (showsSV.get() ? alpha : 0),
    (target, previous) => {
      if (target !== previous) scrimSV.set(withTiming(target, { duration: SCRIM_FADE_MS }));
    },
    [alpha],
  );
  useAnimatedReaction(
    () => (showsSV.get() && pickModeSV.get() !== 1 ? alpha : 0),
    (target, previous) => {
      if (target !== previous) calendarDimSV.set(withTiming(target, { duration: SCRIM_FADE_MS }));
    },
    [alpha],
  );
  return { scrimSV, calendarDimSV };
}
