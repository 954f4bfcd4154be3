import { useState } from 'react';
import { type SharedValue, useAnimatedReaction, useSharedValue, withSpring } from 'react-native-reanimated';
import { sheetWayFor } from '../actionmenu/menuRoom';
import { clamp } from '../lib/rubberBand';
import { hapticImpact } from '../ui/haptics';
import { scheduleSheetOpenSV } from '../ui/sessionMotion';
import { CALENDAR_COLLAPSE_DISTANCE, DEFAULT_ANIMATION_CONFIG } from '../ui/uiConstants';
import {
  actionMenuHeightSV,
  menuGridFoldSV,
  menuLiftRoomSV,
  paneKeyboardSV,
  pickCalendarBottomSV,
  sheetDragActiveSV,
  sheetDragSV,
  sheetLoweredSV,
} from '../ui/uiSharedValues';

/** Used in place of an offset when the sheet need not move. Real offsets are never negative. */
const STAYS = -1;

/**
 * On a small screen the open action sheet leaves room for just one week to pick a day from. When the user pulls the
 * month open or taps its name, the sheet moves down to make room, until the user drags the sheet again.
 */
export function usePulledMonth(collapseProgress: SharedValue<number>, scrimPickModeSV: SharedValue<number>) {
  const isPulledSV = useSharedValue(false);
  useAnimatedReaction(
    () => {
      const isPicking = scrimPickModeSV.get() === 1 && scheduleSheetOpenSV.get() === 1;
      const isTaken = sheetDragActiveSV.get() === 1 || paneKeyboardSV.get() === 1;
      if (!isPulledSV.get() || !isPicking || isTaken) return STAYS;
      return sheetWayFor({
        liftRoom: menuLiftRoomSV.get(),
        fold: CALENDAR_COLLAPSE_DISTANCE,
        folded: collapseProgress.get(),
        seat: actionMenuHeightSV.get(),
      });
    },
    (way, before) => {
      if (way !== STAYS) {
        sheetLoweredSV.set(way);
        sheetDragSV.set(way);
      } else if ((before ?? STAYS) !== STAYS) {
        isPulledSV.set(false);
        sheetLoweredSV.set(0);
        if (scheduleSheetOpenSV.get() === 1) collapseProgress.set(withSpring(1, DEFAULT_ANIMATION_CONFIG));
      }
    },
  );

  const [month] = useState(() => ({
    /** Whether a drag that begins at this y of the screen opens the month. */
    isTakenAt: (y: number) => {
      'worklet';
      const bottom = pickCalendarBottomSV.get() - CALENDAR_COLLAPSE_DISTANCE * clamp(collapseProgress.get(), 0, 1);
      return scrimPickModeSV.get() === 1 && menuGridFoldSV.get() === 1 && paneKeyboardSV.get() !== 1 && y < bottom;
    },
    take: () => {
      'worklet';
      isPulledSV.set(true);
    },
    toggle: () => {
      hapticImpact('light');
      isPulledSV.set(true);
      collapseProgress.set(withSpring(collapseProgress.get() > 0.5 ? 0 : 1, DEFAULT_ANIMATION_CONFIG));
    },
  }));
  return month;
}

export type PulledMonth = ReturnType<typeof usePulledMonth>;
