import { navigationRef } from '../src/app/navigation';
import { getState, getStore } from '../src/store/access';
import { setSelectedDate } from '../src/store/appDaySlice';
import { RESTART } from './windowSize';

const KEY = 'tolvo.place';

const openScreens = () => navigationRef.getRootState()?.routes ?? [];

/** After a new start for another size of the window the user is on the same day and the same screen as before. */
export function keepPlaceOverRestart(): void {
  addEventListener(RESTART, () => {
    if (!navigationRef.isReady()) return;
    const [, ...above] = openScreens();
    sessionStorage.setItem(KEY, JSON.stringify({ day: getState().app.selectedDate, above }));
  });

  const kept = sessionStorage.getItem(KEY);
  if (!kept) return;
  sessionStorage.removeItem(KEY);
  const { day, above } = JSON.parse(kept);
  const stopWaiting = navigationRef.addListener('ready', () => {
    stopWaiting();
    getStore()?.dispatch(setSelectedDate(day));
    // The home screen itself stays: a new one would begin with today.
    const [home] = openScreens();
    if (above.length) navigationRef.resetRoot({ index: above.length, routes: [home, ...above] });
  });
}
