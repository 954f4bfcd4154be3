import type { RefObject } from 'react';
import type { SharedValue } from 'react-native-reanimated';
import type { InfinitePagerHandle } from '../home/InfinitePager';
import { getState, getStore } from '../store/access';
import { setSelectedDate } from '../store/appDaySlice';
import { countGesture, GESTURE } from '../store/gestures';
import { composerSessionOf } from '../store/sessionSelectors';
import { clearActiveFilter } from '../store/sessionSlice';
import { hapticImpact } from '../ui/haptics';
import { LIST_FILTER_ALL } from '../ui/uiConstants';
import { monthOfDay } from './monthFade';

/** Props that a calendar page passes to all of its days. */
export interface DayHost {
  todayDate: string;
  /** The language in which screen readers name the day. */
  language: string;
  infinitePagerRef: RefObject<Pick<InfinitePagerHandle, 'incrementPage' | 'decrementPage'> | null>;
  /** The day pager's `translateX`. */
  secondSyncNode?: SharedValue<number>;
  /** Counts the days chosen on this page. Each choice makes the selection circle spring up from half its size. */
  selectionEpoch: Pick<SharedValue<number>, 'get' | 'set'>;
  /** Receives the tapped day while the user is picking one for an item. */
  onCalendarPickDate?(day: string): void;
}

interface Choice extends Omit<DayHost, 'todayDate' | 'language' | 'secondSyncNode'> {
  dayString: string;
  /** The page's month, as year × 12 + month. Choosing a day outside it turns the page. */
  currentMonth?: number;
}

/** Handles a tap on a day. While an item is written or edited, a day can only be chosen for that item. */
export function chooseDay(choice: Choice): void {
  const { dayString, currentMonth, infinitePagerRef, selectionEpoch, onCalendarPickDate } = choice;
  const { nonPersistent: session, app } = getState();
  if (composerSessionOf(session) && !session.calendarPickMode) return;

  hapticImpact('light');
  const months = currentMonth === undefined ? 0 : monthOfDay(dayString) - currentMonth;
  if (months > 0) void infinitePagerRef.current?.incrementPage({ animated: true });
  if (months < 0) void infinitePagerRef.current?.decrementPage({ animated: true });
  selectionEpoch.set(selectionEpoch.get() + 1);

  if (session.calendarPickMode && onCalendarPickDate) {
    onCalendarPickDate(dayString);
    return;
  }
  const isSelectedDate = app.selectedDate === dayString;
  const hasActiveFilter = (session.activeFilterId ?? LIST_FILTER_ALL.id) !== LIST_FILTER_ALL.id;
  if (isSelectedDate && hasActiveFilter) {
    countGesture(GESTURE.listDayRetap);
    getStore()?.dispatch(clearActiveFilter());
    return;
  }
  if (!isSelectedDate) countGesture(GESTURE.dayCalendarTap);
  getStore()?.dispatch(setSelectedDate(dayString));
}
