import { useState } from 'react';
import {
  cancelAnimation,
  Easing,
  type SharedValue,
  useAnimatedReaction,
  useSharedValue,
  withTiming,
} from 'react-native-reanimated';
import { keyboardFallFollowed, keyboardInPlaceSV, keyboardLentSV } from '../composer/keyboardMotion';
import { FLAP_EASING, FLAP_MS } from '../composer/sessionEntrance';
import { FILTERS_SEATED_HEIGHT } from '../lists/filterBar';
import { PILLS_EXIT_MS, pillsExitRef, pillsLiftProgress, pillsPositionFor, pillsSeatFor } from '../lists/pillsSeat';
import { pillsSessionLive, scheduleSheetOpenSV, sessionMotion } from '../ui/sessionMotion';
import { CALENDAR_COLLAPSE_DISTANCE, SCREEN_HEIGHT } from '../ui/uiConstants';
import {
  actionMenuHeightSV,
  composerSessionHeightSV,
  filterPillsYSV,
  keyboardHeightSV,
  keyboardInteractiveSV,
  keyboardSettledHeightSV,
  keyboardTargetSV,
  liveKeyboardHeightSV,
  sheetStandInSV,
} from '../ui/uiSharedValues';

const EXIT_TIMING = { duration: PILLS_EXIT_MS, easing: Easing.out(Easing.cubic) };
const LATCH_TIMING = { duration: FLAP_MS, easing: FLAP_EASING };
/**
 * The pills may already be moving to the height that a keyboard has announced. If the keyboard gets at most this many
 * points higher, that does not interrupt them.
 */
const GLIDE_SLACK = 0.5;

interface Input {
  kbLive: number;
  kbSettled: number;
  kbAnnounced: number;
  kbTarget: number;
  lent: number;
  seatH: number;
  sheetStandsIn: boolean;
  standIn: number;
  composerSession: boolean;
  composerH: number;
  interactive: boolean;
  baseY: number;
  collapse: number;
  latch: number;
  exitQ: number;
}

const inlinePos = ({ baseY, collapse }: Input) => {
  'worklet';
  return baseY - collapse * CALENDAR_COLLAPSE_DISTANCE;
};

const seatOf = (base: number, { composerH }: Input) => {
  'worklet';
  return pillsSeatFor({
    screenHeight: SCREEN_HEIGHT,
    base,
    composerHeight: composerH,
    filtersHeight: FILTERS_SEATED_HEIGHT,
  });
};

/**
 * Moves the list pills with the keyboard: up to the composer when a writing session begins, back to their place under
 * the calendar when it ends. `expandedY` is that place while the month grid is open. Returns how far they still have to
 * go up.
 */
export function usePillsSeat(
  expandedY: SharedValue<number>,
  collapseProgress: SharedValue<number> | undefined,
  inset: number,
): SharedValue<number> {
  const wasSessionActive = useSharedValue(0);
  const seated = useSharedValue(0);
  /** Limits the speed of the rise: the pills follow the keyboard, but are never ahead of this animation. */
  const riseLatch = useSharedValue(0);
  const riseProgress = useSharedValue(0);
  const riseSeat = useSharedValue(0);
  /** While the pills go down with the keyboard: the keyboard height at which they sat on the composer. Otherwise 0. */
  const exitRef = useSharedValue(0);
  const exitSeat = useSharedValue(0);
  const exitProgress = useSharedValue(0);
  const earlyGlide = useSharedValue(0);
  const lastKbHeight = useSharedValue(0);
  const wayToSeatSV = useSharedValue(0);

  const [machine] = useState(() => {
    const put = (y: number) => {
      'worklet';
      if (filterPillsYSV.get() !== y) filterPillsYSV.set(y);
    };
    const follow = (height: number, input: Input) => {
      'worklet';
      earlyGlide.set(0);
      lastKbHeight.set(height);
      put(seatOf(height, input));
    };

    /** Moves the pills up. True once they have arrived on the composer. */
    const rise = (input: Input, latch: number) => {
      'worklet';
      const { kbLive, kbTarget, kbSettled, seatH, sheetStandsIn, interactive } = input;
      const inline = inlinePos(input);
      const ref = sheetStandsIn ? Math.max(seatH, kbTarget) : kbTarget;
      if (ref <= inset) {
        put(pillsPositionFor({ inline, seat: riseSeat.get(), progress: riseProgress.get() }));
        return false;
      }
      const fraction = pillsLiftProgress({ base: Math.max(kbLive, sheetStandsIn ? seatH : 0), ref, inset });
      const progress = Math.min(latch, fraction);
      const seat = seatOf(ref, input);
      riseProgress.set(progress);
      riseSeat.set(seat);
      wayToSeatSV.set((seat - inline) * (1 - progress));
      const stopped = kbLive > 1 && (interactive || kbSettled >= 0);
      if (progress < 1 && !(latch >= 1 && fraction > 0 && stopped)) {
        put(pillsPositionFor({ inline, seat, progress }));
        return false;
      }
      seated.set(1);
      wayToSeatSV.set(0);
      riseProgress.set(1);
      cancelAnimation(riseLatch);
      riseLatch.set(1);
      return true;
    };

    const sit = (input: Input) => {
      'worklet';
      const { kbLive, kbAnnounced, kbTarget, kbSettled, lent, seatH, standIn, interactive } = input;
      if (standIn > 0) {
        // The pills stay on the composer at the sheet's top edge, whichever way the sheet moves.
        follow(Math.max(kbLive, standIn * seatH), input);
        return;
      }
      const last = lastKbHeight.get();
      const holdTarget = seatOf(last, input);
      if (interactive && kbLive > 1) follow(kbLive, input);
      else if (kbLive <= 1 && kbAnnounced > 1 && last > kbAnnounced) {
        lastKbHeight.set(kbAnnounced);
        earlyGlide.set(1);
        filterPillsYSV.set(
          withTiming(seatOf(kbAnnounced, input), EXIT_TIMING, (finished) => {
            if (finished) earlyGlide.set(0);
          }),
        );
      } else if (kbLive > 1) {
        if (kbLive >= last) {
          if (!earlyGlide.get() || kbLive > last + GLIDE_SLACK) follow(kbLive, input);
        } else if (keyboardFallFollowed(kbTarget, lent)) follow(kbLive, input);
        else if (kbSettled >= 0) {
          earlyGlide.set(0);
          lastKbHeight.set(kbLive);
          filterPillsYSV.set(withTiming(seatOf(kbLive, input), EXIT_TIMING));
        } else if (!earlyGlide.get()) put(holdTarget);
      } else if (last > 0) filterPillsYSV.set(withTiming(holdTarget, EXIT_TIMING));
    };

    const runSession = (input: Input) => {
      'worklet';
      let { latch } = input;
      if (!wasSessionActive.get()) {
        wasSessionActive.set(1);
        // If a writing session begins while the pills still go down, they turn back from where they are.
        const from =
          exitRef.get() > 0
            ? pillsLiftProgress({ base: input.kbLive, ref: exitRef.get(), inset })
            : Math.max(0, input.exitQ);
        exitRef.set(0);
        cancelAnimation(exitProgress);
        exitProgress.set(0);
        seated.set(0);
        riseProgress.set(from);
        riseSeat.set(from > 0 ? exitSeat.get() : inlinePos(input));
        latch = from;
        riseLatch.set(from);
        riseLatch.set(withTiming(1, input.sheetStandsIn && input.kbLive <= 1 ? EXIT_TIMING : LATCH_TIMING));
      }
      if (seated.get() || rise(input, latch)) sit(input);
    };

    const leave = (input: Input) => {
      'worklet';
      const { kbLive } = input;
      const inline = inlinePos(input);
      let q = input.exitQ;
      if (wasSessionActive.get()) {
        wasSessionActive.set(0);
        lastKbHeight.set(0);
        earlyGlide.set(0);
        const wasSeated = seated.get() === 1;
        const now = wasSeated ? 1 : riseProgress.get();
        seated.set(0);
        cancelAnimation(riseLatch);
        riseLatch.set(0);
        riseProgress.set(0);
        exitSeat.set(wasSeated ? filterPillsYSV.get() : riseSeat.get());
        exitRef.set(pillsExitRef({ base: kbLive, inset, progress: now }));
        cancelAnimation(exitProgress);
        q = exitRef.get() > 0 || now <= 0 ? 0 : now;
        exitProgress.set(q);
        if (q) exitProgress.set(withTiming(0, EXIT_TIMING));
      }
      if (exitRef.get() > 0) {
        q = pillsLiftProgress({ base: kbLive, ref: exitRef.get(), inset });
        if (q <= 0) exitRef.set(0);
      }
      wayToSeatSV.set(0);
      put(q > 0 ? pillsPositionFor({ inline, seat: exitSeat.get(), progress: q }) : inline);
    };
    return { runSession, leave };
  });

  useAnimatedReaction(
    () => ({
      kbLive: liveKeyboardHeightSV.get(),
      kbSettled: keyboardSettledHeightSV.get(),
      kbAnnounced: keyboardHeightSV.get(),
      kbTarget: keyboardTargetSV.get(),
      lent: keyboardLentSV.get(),
      seatH: actionMenuHeightSV.get(),
      sheetStandsIn: scheduleSheetOpenSV.get() === 1 && actionMenuHeightSV.get() > 0,
      standIn: sheetStandInSV.get(),
      composerSession: pillsSessionLive(sessionMotion),
      composerH: composerSessionHeightSV.get(),
      interactive: !!(keyboardInteractiveSV.get() || keyboardInPlaceSV.get()),
      baseY: expandedY.get(),
      collapse: collapseProgress?.get() ?? 0,
      latch: riseLatch.get(),
      exitQ: exitProgress.get(),
    }),
    (input) => {
      if (input.composerSession) machine.runSession(input);
      else machine.leave(input);
    },
    [inset, machine],
  );
  return wayToSeatSV;
}
