import { SLOT_ACTIONS, SLOT_NONE } from '../db/composerSlots';
import { telemetry } from '../telemetry/telemetry';

/** The daily usage counters of gestures. */
export const GESTURE = {
  daySwipe: 'gesture.day.swipe',
  dayCalendarTap: 'gesture.day.calendar_tap',
  dayTodayButton: 'gesture.day.today_button',
  listSwipe: 'gesture.list.swipe',
  listPillTap: 'gesture.list.pill_tap',
  listDayRetap: 'gesture.list.day_retap',
  calendarMonthSwipe: 'gesture.calendar.month_swipe',
  calendarWeekSwipe: 'gesture.calendar.week_swipe',
  calendarFoldDrag: 'gesture.calendar.fold_drag',
  editLongPress: 'gesture.edit.long_press',
  editTap: 'gesture.edit.tap',
  closeDrag: 'gesture.close.drag',
  closeTapOutside: 'gesture.close.tap_outside',
  closeReturnKey: 'gesture.close.return_key',
  detailsSwipeUp: 'gesture.details.swipe_up',
  detailsChevron: 'gesture.details.chevron',
  reorderDrag: 'gesture.reorder.drag',
  reorderMenu: 'gesture.reorder.menu',
  scrollTopPillRetap: 'gesture.scroll_top.pill_retap',
} as const;

export function countGesture(name: string | null | undefined): void {
  if (name) telemetry.count(name);
}

/** The name of the usage counter for a quick button's action; null for an empty button and for unknown actions. */
export function quickActionCounter(action: string): string | null {
  return action !== SLOT_NONE && (SLOT_ACTIONS as readonly string[]).includes(action)
    ? `gesture.quick_action.${action}`
    : null;
}
