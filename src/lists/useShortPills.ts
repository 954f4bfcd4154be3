import { type RefObject, useCallback, useLayoutEffect } from 'react';
import {
  type SharedValue,
  useAnimatedReaction,
  useDerivedValue,
  useSharedValue,
  withSpring,
} from 'react-native-reanimated';
import { scheduleOnUI } from 'react-native-worklets';
import { SPRING_SETTLE } from '../ui/motion';
import {
  blendExpansion,
  type ExpansionMap,
  filterExpansion,
  NO_EXPANSION,
  NO_TRAVEL,
  type ShortGeom,
  type ShortGeoms,
  selectionExpansion,
  shortBarLayouts,
  travelArrived,
  travelFrom,
} from './shortNames';
import type { PillLayouts, PillOrder } from './slidingIndicator';

/** Up to this `selectorMode` the list picker is invisible, so a newly picked pill opens without animation. */
const PICKER_SHOWS = 0.01;

export interface ShortPillsInput {
  shortNames: boolean;
  /** The position of the highlight, as a fractional index into the order. Defaults to the active filter's index. */
  filterSwipeProgress?: SharedValue<number>;
  activeFilterIndexAnim: SharedValue<number>;
  pillOrderAnim: SharedValue<PillOrder>;
  pillLayoutsAnim: SharedValue<PillLayouts>;
  selectorMode: SharedValue<number>;
  selectorActiveIdSV: SharedValue<string | null>;
  /** The measured widths of the pills' parts. Every change replaces the whole map. */
  pillGeomRef: RefObject<ShortGeoms>;
  onGeomChange?(pillId: string): void;
}

export type ShortPills = ReturnType<typeof useShortPills>;

/** Which pills show their full names, and where all pills lie as a result. With short names off, changes nothing. */
export function useShortPills(input: ShortPillsInput) {
  const { shortNames, filterSwipeProgress, activeFilterIndexAnim, pillOrderAnim, pillLayoutsAnim } = input;
  const { selectorMode, selectorActiveIdSV, pillGeomRef, onGeomChange } = input;
  const headSV = filterSwipeProgress ?? activeFilterIndexAnim;

  const pillGeomSV = useSharedValue<ShortGeoms>({});
  const expandTravelSV = useSharedValue(NO_TRAVEL);
  const selTravelSV = useSharedValue<{ toId: string | null; e0: ExpansionMap }>({ toId: null, e0: NO_EXPANSION });
  const selProgressSV = useSharedValue(1);

  const replaceGeoms = useCallback(
    (geoms: ShortGeoms) => {
      pillGeomRef.current = geoms;
      pillGeomSV.set(geoms);
    },
    [pillGeomRef, pillGeomSV],
  );

  const reportPillGeom = useCallback(
    (pillId: string, key: keyof ShortGeom, value: number) => {
      const geoms = pillGeomRef.current;
      if (geoms[pillId]?.[key] === value) return;
      replaceGeoms({ ...geoms, [pillId]: { ...geoms[pillId], [key]: value } });
      onGeomChange?.(pillId);
    },
    [pillGeomRef, replaceGeoms, onGeomChange],
  );

  const dropPillGeom = useCallback(
    (pillId: string) => {
      if (!pillGeomRef.current[pillId]) return;
      const { [pillId]: _, ...rest } = pillGeomRef.current;
      replaceGeoms(rest);
    },
    [pillGeomRef, replaceGeoms],
  );

  // Drops the measured widths when short names are turned off. If they are turned on again, new labels report theirs.
  useLayoutEffect(() => {
    if (shortNames) return;
    replaceGeoms({});
    expandTravelSV.set(NO_TRAVEL);
  }, [shortNames, replaceGeoms, expandTravelSV]);

  const filterExpandSV = useDerivedValue(
    () => (shortNames ? filterExpansion(pillOrderAnim.get(), headSV.get(), expandTravelSV.get()) : NO_EXPANSION),
    [shortNames, headSV],
  );

  // Ends a jump of the highlight when it has arrived, and begins one when the active filter changes without a tap.
  useAnimatedReaction(
    () => ({ head: headSV.get(), index: activeFilterIndexAnim.get() }),
    ({ head, index }, before) => {
      if (!shortNames || (before && before.head === head && before.index === index)) return;
      const travel = expandTravelSV.get();
      const ends = travel.to >= 0 && (travelArrived(head, travel) || head === index);
      if (ends) expandTravelSV.set(NO_TRAVEL);
      const to = ends ? NO_TRAVEL.to : travel.to;
      if (before && index !== before.index && index !== to && index !== head)
        expandTravelSV.set(travelFrom(pillOrderAnim.get(), head, index, filterExpandSV.get()));
    },
    [shortNames, headSV],
  );

  /** Call this before the highlight moves to a pill, so that the pills on its way keep their short names. */
  const beginTravel = useCallback(
    (target: number) => {
      if (!shortNames) return;
      scheduleOnUI(() => {
        'worklet';
        expandTravelSV.set(travelFrom(pillOrderAnim.get(), headSV.get(), target, filterExpandSV.get()));
      });
    },
    [shortNames, expandTravelSV, pillOrderAnim, headSV, filterExpandSV],
  );

  const selExpandSV = useDerivedValue(() => {
    const { toId, e0 } = selTravelSV.get();
    return shortNames ? selectionExpansion(toId, e0, selProgressSV.get()) : NO_EXPANSION;
  }, [shortNames]);

  useAnimatedReaction(
    () => selectorActiveIdSV.get(),
    (toId) => {
      if (!shortNames || toId === selTravelSV.get().toId) return;
      const glides = selectorMode.get() > PICKER_SHOWS;
      selTravelSV.set({ toId, e0: glides ? selExpandSV.get() : NO_EXPANSION });
      selProgressSV.set(glides ? 0 : 1);
      if (glides) selProgressSV.set(withSpring(1, SPRING_SETTLE));
    },
    [shortNames],
  );

  const pillExpandSV = useDerivedValue(
    () => (shortNames ? blendExpansion(filterExpandSV.get(), selExpandSV.get(), selectorMode.get()) : NO_EXPANSION),
    [shortNames],
  );

  const pillBaseLayoutsAnim = useDerivedValue(() => {
    const measured = pillLayoutsAnim.get();
    if (!shortNames) return measured;
    return shortBarLayouts(pillOrderAnim.get(), measured, pillGeomSV.get(), pillExpandSV.get()) ?? measured;
  }, [shortNames]);

  return {
    pillGeomSV,
    reportPillGeom,
    dropPillGeom,
    pillExpandSV,
    pillBaseLayoutsAnim,
    beginTravel,
  };
}
