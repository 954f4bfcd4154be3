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
import {
  PILLS_EXIT_MS,
  pillsExitRef,
  pillsLiftProgress,
  pillsPositionFor,
  pillsSeatFor,
  pillsSessionLive,
} from '../lists/pillSeat';
import { CALENDAR_COLLAPSE_DISTANCE, SCREEN_HEIGHT } from '../ui/metrics';
import {
  actionMenuHeightSV,
  composerFocusedSV,
  composerMenuVisibleSV,
  composerSessionHeightSV,
  filterPillsYSV,
  keyboardHeightSV,
  keyboardInteractiveSV,
  keyboardSettledHeightSV,
  keyboardTargetSV,
  liveKeyboardHeightSV,
  scheduleSheetOpenSV,
} from '../ui/sharedValues';

const EXIT_TIMING = { duration: PILLS_EXIT_MS, easing: Easing.out(Easing.cubic) };
const LATCH_TIMING = { duration: FLAP_MS, easing: FLAP_EASING };
/** A height this little above the announced one belongs to the glide that is under way. */
const GLIDE_SLACK = 0.5;

interface Input {
  kbLive: number;
  kbSettled: number;
  kbAnnounced: number;
  kbTarget: number;
  lent: number;
  seatH: number;
  sheetStandsIn: boolean;
  session: boolean;
  composerH: number;
  interactive: boolean;
  baseY: number;
  collapse: number;
  latch: number;
  exitQ: number;
}

const inlineOf = ({ baseY, collapse }: Input) => {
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
 * Moves the list pills between their place under the calendar and their seat on the composer: up with the keyboard when
 * a session begins, down with it when the session ends. `expandedYSV` is their place with the month grid open.
 */
export function usePillsSeat(
  expandedYSV: SharedValue<number>,
  collapseProgress: SharedValue<number> | undefined,
  inset: number,
): void {
  const wasLiveSV = useSharedValue(0);
  const seatedSV = useSharedValue(0);
  /** A ceiling in time on the rise, which otherwise follows the keyboard. */
  const latchSV = useSharedValue(0);
  const riseProgressSV = useSharedValue(0);
  const riseSeatSV = useSharedValue(0);
  /** The keyboard height that stands for "seated" while the pills leave with it; 0 for none. */
  const exitRefSV = useSharedValue(0);
  const exitSeatSV = useSharedValue(0);
  const exitProgressSV = useSharedValue(0);
  const earlyGlideSV = useSharedValue(0);
  const lastHeightSV = useSharedValue(0);

  const [machine] = useState(() => {
    const put = (y: number) => {
      'worklet';
      if (filterPillsYSV.get() !== y) filterPillsYSV.set(y);
    };
    const follow = (height: number, input: Input) => {
      'worklet';
      earlyGlideSV.set(0);
      lastHeightSV.set(height);
      put(seatOf(height, input));
    };

    /** True once the pills have arrived at their seat. */
    const rise = (input: Input, latch: number) => {
      'worklet';
      const { kbLive, kbTarget, kbSettled, seatH, sheetStandsIn, interactive } = input;
      const inline = inlineOf(input);
      const ref = sheetStandsIn ? Math.max(seatH, kbTarget) : kbTarget;
      if (ref <= inset) {
        put(pillsPositionFor({ inline, seat: riseSeatSV.get(), progress: riseProgressSV.get() }));
        return false;
      }
      const fraction = pillsLiftProgress({ base: Math.max(kbLive, sheetStandsIn ? seatH : 0), ref, inset });
      const progress = Math.min(latch, fraction);
      const seat = seatOf(ref, input);
      riseProgressSV.set(progress);
      riseSeatSV.set(seat);
      const stopped = kbLive > 1 && (interactive || kbSettled >= 0);
      if (progress < 1 && !(latch >= 1 && fraction > 0 && stopped)) {
        put(pillsPositionFor({ inline, seat, progress }));
        return false;
      }
      seatedSV.set(1);
      riseProgressSV.set(1);
      cancelAnimation(latchSV);
      latchSV.set(1);
      return true;
    };

    const sit = (input: Input) => {
      'worklet';
      const { kbLive, kbAnnounced, kbTarget, kbSettled, lent, seatH, sheetStandsIn, interactive } = input;
      if (sheetStandsIn) {
        earlyGlideSV.set(0);
        lastHeightSV.set(Math.max(lastHeightSV.get(), seatH));
      }
      const last = lastHeightSV.get();
      const hold = seatOf(last, input);
      if (interactive && !sheetStandsIn && kbLive > 1) follow(kbLive, input);
      else if (!sheetStandsIn && kbLive <= 1 && kbAnnounced > 1 && last > kbAnnounced) {
        lastHeightSV.set(kbAnnounced);
        earlyGlideSV.set(1);
        filterPillsYSV.set(
          withTiming(seatOf(kbAnnounced, input), EXIT_TIMING, (finished) => {
            if (finished) earlyGlideSV.set(0);
          }),
        );
      } else if (!sheetStandsIn && kbLive > 1) {
        if (kbLive >= last) {
          if (!earlyGlideSV.get() || kbLive > last + GLIDE_SLACK) follow(kbLive, input);
        } else if (keyboardFallFollowed(kbTarget, lent)) follow(kbLive, input);
        else if (kbSettled >= 0) {
          earlyGlideSV.set(0);
          lastHeightSV.set(kbLive);
          filterPillsYSV.set(withTiming(seatOf(kbLive, input), EXIT_TIMING));
        } else if (!earlyGlideSV.get()) put(hold);
      } else if (last > 0) filterPillsYSV.set(withTiming(hold, EXIT_TIMING));
    };

    const runSession = (input: Input) => {
      'worklet';
      let { latch } = input;
      if (!wasLiveSV.get()) {
        wasLiveSV.set(1);
        // A session that begins while the pills still go down takes them up from where they are.
        const from =
          exitRefSV.get() > 0
            ? pillsLiftProgress({ base: input.kbLive, ref: exitRefSV.get(), inset })
            : Math.max(0, input.exitQ);
        exitRefSV.set(0);
        cancelAnimation(exitProgressSV);
        exitProgressSV.set(0);
        seatedSV.set(0);
        riseProgressSV.set(from);
        riseSeatSV.set(from > 0 ? exitSeatSV.get() : inlineOf(input));
        latch = from;
        latchSV.set(from);
        latchSV.set(withTiming(1, input.sheetStandsIn && input.kbLive <= 1 ? EXIT_TIMING : LATCH_TIMING));
      }
      if (seatedSV.get() || rise(input, latch)) sit(input);
    };

    const leave = (input: Input) => {
      'worklet';
      const { kbLive } = input;
      const inline = inlineOf(input);
      let q = input.exitQ;
      if (wasLiveSV.get()) {
        wasLiveSV.set(0);
        lastHeightSV.set(0);
        earlyGlideSV.set(0);
        const wasSeated = seatedSV.get() === 1;
        const now = wasSeated ? 1 : riseProgressSV.get();
        seatedSV.set(0);
        cancelAnimation(latchSV);
        latchSV.set(0);
        riseProgressSV.set(0);
        exitSeatSV.set(wasSeated ? filterPillsYSV.get() : riseSeatSV.get());
        exitRefSV.set(pillsExitRef({ base: kbLive, inset, progress: now }));
        cancelAnimation(exitProgressSV);
        q = exitRefSV.get() > 0 || now <= 0 ? 0 : now;
        exitProgressSV.set(q);
        if (q) exitProgressSV.set(withTiming(0, EXIT_TIMING));
      }
      if (exitRefSV.get() > 0) {
        q = pillsLiftProgress({ base: kbLive, ref: exitRefSV.get(), inset });
        if (q <= 0) exitRefSV.set(0);
      }
      put(q > 0 ? pillsPositionFor({ inline, seat: exitSeatSV.get(), progress: q }) : inline);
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
      session: pillsSessionLive({ menuVisible: composerMenuVisibleSV.get(), focused: composerFocusedSV.get() }),
      composerH: composerSessionHeightSV.get(),
      interactive: !!(keyboardInteractiveSV.get() || keyboardInPlaceSV.get()),
      baseY: expandedYSV.get(),
      collapse: collapseProgress?.get() ?? 0,
      latch: latchSV.get(),
      exitQ: exitProgressSV.get(),
    }),
    (input) => {
      if (input.session) machine.runSession(input);
      else machine.leave(input);
    },
    [inset, machine],
  );
}
