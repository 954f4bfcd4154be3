import {
  useAnimatedReaction,
  useAnimatedStyle,
  useDerivedValue,
  useSharedValue,
  withSpring,
} from 'react-native-reanimated';
import { SPRING_SNAPPY } from '../ui/motion';
import {
  COMPOSER_FIELD_FLAP,
  composerFieldSV,
  pillsSessionLive,
  scheduleSheetOpenSV,
  sessionMotion,
} from '../ui/sessionMotion';
import { MIN_WRAPPER_HEIGHT } from '../ui/uiConstants';
import { composerGrowthSV, composerGrowthTargetSV, menuTextRoomSV } from '../ui/uiSharedValues';
import { pillGrowthTarget } from './growthMetrics';

const KEEP = -1;

/**
 * The height of a composer pill, which follows its text. The pills for new tasks and for edits share one animated
 * value, which only the pill in use writes. During an edit, the pill for new tasks stays one line high.
 */
export function usePillGrowth(isFlap: boolean) {
  const inputHeightSV = useSharedValue(MIN_WRAPPER_HEIGHT);
  const controlsRowSV = useSharedValue(0);
  const lineBoxSV = useSharedValue(MIN_WRAPPER_HEIGHT);

  // `useDerivedValue` follows only animated values that its own function mentions. Functions that are called there
  // therefore get the values as arguments.
  const flapHolds = useDerivedValue(() => composerFieldSV.get() === COMPOSER_FIELD_FLAP);
  const dockIsLive = useDerivedValue(() => pillsSessionLive(sessionMotion));
  const hasSettled = useDerivedValue(() => composerGrowthSV.get() === composerGrowthTargetSV.get());

  const wantedGrowth = useDerivedValue(() =>
    pillGrowthTarget(isFlap || dockIsLive.get(), inputHeightSV.get(), controlsRowSV.get() === 1, lineBoxSV.get()),
  );
  /** True when the whole text has no room above the open sheet. The pill is then only one line high. */
  const givesWaySV = useDerivedValue(
    () => scheduleSheetOpenSV.get() === 1 && wantedGrowth.get() > Math.max(menuTextRoomSV.get(), 0),
  );

  useAnimatedReaction(
    () => ({
      own: flapHolds.get() === isFlap,
      target: givesWaySV.get() ? pillGrowthTarget(false, 0, false, lineBoxSV.get()) : wantedGrowth.get(),
    }),
    ({ own, target }, before) => {
      if (!own || (before?.own && before.target === target)) return;
      composerGrowthTargetSV.set(target);
      const atOnce = !before || (isFlap && !before.own);
      composerGrowthSV.set(atOnce ? target : withSpring(target, SPRING_SNAPPY));
    },
  );

  const growthMuted = useSharedValue(0);
  useAnimatedReaction(
    () => {
      if (isFlap) return 0;
      if (flapHolds.get()) return 1;
      return dockIsLive.get() || hasSettled.get() ? 0 : KEEP;
    },
    (muted) => {
      if (muted !== KEEP && muted !== growthMuted.get()) growthMuted.set(muted);
    },
  );

  const restLineSV = useSharedValue(isFlap ? 0 : 1);
  useAnimatedReaction(
    () => {
      if (givesWaySV.get()) return 1;
      if (isFlap) return 0;
      if (flapHolds.get()) return 1;
      if (dockIsLive.get()) return 0;
      return growthMuted.get() === 1 || hasSettled.get() ? 1 : KEEP;
    },
    (resting) => {
      if (resting !== KEEP && resting !== restLineSV.get()) restLineSV.set(resting);
    },
  );

  const controlsRowProgress = useSharedValue(0);
  useAnimatedReaction(
    () => {
      const needed = controlsRowSV.get() === 1 && !givesWaySV.get();
      if (isFlap) return { row: needed ? 1 : 0, seen: flapHolds.get() };
      return { row: needed && !flapHolds.get() && dockIsLive.get() ? 1 : 0, seen: true };
    },
    ({ row, seen }, before) => {
      if (before && before.row === row) return;
      controlsRowProgress.set(before && seen ? withSpring(row, SPRING_SNAPPY) : row);
    },
  );

  // The pill grows upwards: its bottom stays in place.
  const containerMotion = useAnimatedStyle(() => ({
    marginTop: growthMuted.get() === 1 ? 0 : -composerGrowthSV.get(),
  }));
  const wrapperMotion = useAnimatedStyle(() => ({
    height: MIN_WRAPPER_HEIGHT + (growthMuted.get() === 1 ? 0 : composerGrowthSV.get()),
  }));

  return {
    inputHeightSV,
    controlsRowSV,
    lineBoxSV,
    givesWaySV,
    restLineSV,
    controlsRowProgress,
    containerMotion,
    wrapperMotion,
  };
}
