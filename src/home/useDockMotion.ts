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
import { landingStyle } from '../ui/layer';
import { LAYER } from '../ui/layers';
import {
  COMPOSER_FIELD_FLAP,
  composerFieldSV,
  composerMenuVisibleSV,
  pillsSessionLive,
  sessionMotion,
  sessionUp,
} from '../ui/sessionMotion';
import { SCRIM_FADE_MS } from '../ui/uiConstants';
import {
  actionMenuHeightSV,
  flapProgressSV,
  keyboardHeightSV,
  keyboardInteractiveSV,
  keyboardSettledHeightSV,
  keyboardTargetSV,
  liveKeyboardHeightSV,
  sheetDragSV,
  sheetStandInSV,
} from '../ui/uiSharedValues';
import { useTheme } from '../ui/useTheme';

const GLIDE = { duration: 250, easing: Easing.out(Easing.cubic) };
/**
 * The composer glides down to the keyboard's announced height. The glide is not interrupted if the keyboard opens up to
 * this many points higher.
 */
const GLIDE_SLACK = 0.5;

/** 1 while something is being written or edited and the rest of the screen is dark. */
export const useSessionShown = () => useDerivedValue<number>(() => (sessionUp(sessionMotion) ? 1 : 0));

/** Keeps the docked composer on top of the keyboard, or of the action sheet in its place. Returns its `translateY`. */
function useComposerRow(insetBottom: number): SharedValue<number> {
  const composerRowTranslateY = useSharedValue(0);
  /** The keyboard or sheet height that the composer followed last. */
  const lastComposerKbHeight = useSharedValue(0);
  /** 1 while the composer glides down to the announced height of a lower keyboard that has not appeared yet. */
  const composerEarlyGlide = useSharedValue(0);

  useAnimatedReaction(
    () => ({
      live: liveKeyboardHeightSV.get(),
      settled: keyboardSettledHeightSV.get(),
      announced: keyboardHeightSV.get(),
      sheetHeight: actionMenuHeightSV.get(),
      standIn: sheetStandInSV.get(),
      falls: keyboardFallFollowed(keyboardTargetSV.get(), keyboardLentSV.get()),
      active: pillsSessionLive(sessionMotion) && composerFieldSV.get() !== COMPOSER_FIELD_FLAP,
      interactive: !!(keyboardInteractiveSV.get() || keyboardInPlaceSV.get()),
    }),
    ({ live, settled, announced, sheetHeight, standIn, falls, active, interactive }) => {
      const seat = (height: number) => -Math.max(0, height - insetBottom);
      const last = lastComposerKbHeight.get();
      const snap = (height: number) => {
        composerEarlyGlide.set(0);
        composerRowTranslateY.set(seat(height));
      };
      const glide = (height: number) => {
        composerEarlyGlide.set(0);
        composerRowTranslateY.set(withTiming(seat(height), GLIDE));
      };
      const comeDown = () => {
        if (composerRowTranslateY.get() < -0.5 && live > 1) snap(live);
        else glide(0);
      };

      if (!active) {
        // After the writing session the composer goes down together with the action sheet that it stands on.
        if (standIn > 0 && last > 0) {
          snap(Math.max(live, standIn * sheetHeight));
          return;
        }
        lastComposerKbHeight.set(0);
        if (composerRowTranslateY.get() === 0) composerEarlyGlide.set(0);
        else comeDown();
        return;
      }
      if (standIn > 0) {
        // The composer stays on the top edge of the action sheet, whichever way the sheet moves.
        const height = Math.max(live, standIn * sheetHeight);
        lastComposerKbHeight.set(height);
        snap(height);
      } else if (interactive && live > 1) {
        lastComposerKbHeight.set(live);
        snap(live);
      } else if (live <= 1 && announced > 1 && last > announced) {
        lastComposerKbHeight.set(announced);
        composerEarlyGlide.set(1);
        composerRowTranslateY.set(
          withTiming(seat(announced), GLIDE, (finished) => {
            if (finished) composerEarlyGlide.set(0);
          }),
        );
      } else if (live > 1) {
        if (live >= last) {
          if (composerEarlyGlide.get() && live <= last + GLIDE_SLACK) return;
          lastComposerKbHeight.set(live);
          snap(live);
        } else if (falls) {
          lastComposerKbHeight.set(live);
          snap(live);
        } else if (settled >= 0) {
          lastComposerKbHeight.set(live);
          glide(live);
        } else snap(last);
      } else if (last > 0) {
        glide(last);
      } else comeDown();
    },
  );
  return composerRowTranslateY;
}

export function useDockMotion(insetBottom: number) {
  const composerRowTranslateY = useComposerRow(insetBottom);
  const dockRaisedSV = useSharedValue(0);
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
      if (raised >= 0 && raised !== dockRaisedSV.get()) dockRaisedSV.set(raised);
    },
  );
  return {
    rowStyle: useAnimatedStyle(() => ({
      transform: [{ translateY: composerRowTranslateY.get() + sheetDragSV.get() }],
    })),
    landing: useAnimatedStyle(() =>
      landingStyle({ y: pillsSessionLive(sessionMotion) ? 0 : -composerRowTranslateY.get() - sheetDragSV.get() }),
    ),
    layerStyle: useAnimatedStyle(() => ({ zIndex: dockRaisedSV.get() ? LAYER.liveComposer : LAYER.restingComposer })),
  };
}

/** The screen darkens while something is written or edited; the calendar too, except while a day is picked. */
export function useScrimOpacities(showsSV: SharedValue<number>, scrimPickModeSV: SharedValue<number>) {
  const { dark } = useTheme();
  const scrimAlpha = dark ? 0.7 : 0.5;
  const editingScrimOpacity = useSharedValue(0);
  const calendarDimOpacity = useSharedValue(0);
  useAnimatedReaction(
    () => (showsSV.get() ? scrimAlpha : 0),
    (target, previous) => {
      if (target !== previous) editingScrimOpacity.set(withTiming(target, { duration: SCRIM_FADE_MS }));
    },
    [scrimAlpha],
  );
  useAnimatedReaction(
    () => (showsSV.get() && scrimPickModeSV.get() !== 1 ? scrimAlpha : 0),
    (target, previous) => {
      if (target !== previous) calendarDimOpacity.set(withTiming(target, { duration: SCRIM_FADE_MS }));
    },
    [scrimAlpha],
  );
  return { editingScrimOpacity, calendarDimOpacity };
}
