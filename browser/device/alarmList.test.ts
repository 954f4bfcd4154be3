import { expect, test, vi } from 'vitest';
import { memoryStorage } from '../../tests/memoryStorage';
import { AlarmList, ringingMinute } from './alarmList';

// Vilnius is two hours ahead of UTC.
const at = (time: string) => new Date(`2026-12-22T${time}+02:00`);
const utc = (time: string) => at(time).toISOString();

test.each([
  { alarm: 'an hour before its time', offsetSec: 3600, now: '12:00:00', rings: '13:00:00' },
  { alarm: 'whose notice came too late', offsetSec: 3600, now: '13:30:00', rings: '14:00:00' },
  { alarm: 'whose time has passed', offsetSec: 0, now: '14:00:30', rings: null },
])('an alarm $alarm', ({ offsetSec, now, rings }) => {
  expect(ringingMinute(utc('14:00:30'), offsetSec, at(now).getTime())).toBe(rings && at(rings).getTime());
});

test('a reminder rings once, also when the page was closed in its minute or over a night', () => {
  const storage = memoryStorage();
  const alarms = new AlarmList(storage);
  const reminder = { id: 't1', text: 'Call home', time: utc('10:00:00'), offsetSec: 0 };
  const evening = { ...reminder, id: 't3', time: utc('17:30:00') };
  alarms.set(reminder, at('08:00:00').getTime());
  alarms.set({ ...reminder, time: utc('11:00:00') }, at('08:00:00').getTime());
  alarms.set({ ...reminder, id: 't2' }, at('08:00:00').getTime());
  alarms.set(evening, at('08:00:00').getTime());

  const reopened = new AlarmList(storage);
  expect(reopened.takeRinging(at('10:30:00'))).toMatchObject([{ id: 't2' }]);
  expect(reopened.takeRinging(at('10:30:00'))).toEqual([]);
  expect(reopened.pending()).toMatchObject([{ id: 't1', time: utc('11:00:00') }, { id: 't3' }]);

  const tomorrow = new AlarmList(storage);
  expect(tomorrow.takeRinging(new Date('2026-12-23T08:00:00+02:00'))).toMatchObject([{ id: 't1' }, { id: 't3' }]);
  expect(tomorrow.pending()).toEqual([]);

  tomorrow.set(evening, at('08:00:00').getTime());
  expect(new AlarmList(storage).takeRinging(new Date('2026-12-24T08:00:00+02:00'))).toEqual([]);
});

test('a clock turned back brings no reminder a second time, and one that was ahead loses none', () => {
  const alarms = new AlarmList(memoryStorage());
  const reminder = { id: 't1', text: 'Call home', time: utc('10:00:00'), offsetSec: 0 };
  alarms.set(reminder, at('09:00:00').getTime());
  expect(alarms.takeRinging(at('10:00:00'))).toMatchObject([{ id: 't1' }]);
  // With the clock turned back, the task is due again, so the app sets its alarm once more.
  alarms.set(reminder, at('09:30:00').getTime());
  expect(alarms.pending()).toHaveLength(1);
  expect(alarms.takeRinging(at('10:00:00'))).toEqual([]);

  const later = { ...reminder, time: utc('12:00:00') };
  alarms.set(later, at('10:00:00').getTime());
  expect(alarms.takeRinging(new Date('2027-12-22T10:00:00+02:00'))).toEqual([]);
  alarms.set(later, at('10:01:00').getTime());
  expect(alarms.takeRinging(at('12:00:00'))).toMatchObject([{ id: 't1' }]);
});

test('the daily slot rings once a day, and not long after its time', () => {
  const alarms = new AlarmList(memoryStorage());
  alarms.setDaily('d1', utc('09:00:00'), at('08:00:00'));
  expect(alarms.takeDaily(at('08:59:59'))).toBe(false);
  expect(alarms.takeDaily(at('09:00:00'))).toBe(true);
  alarms.setDaily('d2', utc('09:00:00'), at('09:00:30'));
  expect(alarms.takeDaily(at('09:01:00'))).toBe(false);
  expect(alarms.takeDaily(new Date('2026-12-23T15:00:00+02:00'))).toBe(false);
  expect(alarms.takeDaily(new Date('2026-12-24T09:10:00+02:00'))).toBe(true);
  // The clock jumps a year ahead and is then corrected.
  expect(alarms.takeDaily(new Date('2027-12-24T09:10:00+02:00'))).toBe(true);
  expect(alarms.takeDaily(new Date('2026-12-24T09:20:00+02:00'))).toBe(false);
  expect(alarms.takeDaily(new Date('2026-12-25T09:00:00+02:00'))).toBe(true);
});

test('the daily slot keeps its hour on a journey, and rings once on that day', () => {
  const storage = memoryStorage();
  new AlarmList(storage).setDaily('d1', utc('09:00:00'), at('08:00:00'));
  // A running process cannot change its time zone, so `getHours` answers for Tokyo.
  const clock = vi.spyOn(Date.prototype, 'getHours').mockImplementation(function (this: Date) {
    return (this.getUTCHours() + 9) % 24;
  });
  const inTokyo = (time: string) => new Date(`2026-12-23T${time}+09:00`);
  const rings = ['08:00', '09:00', '10:00', '16:00'].filter((time) => {
    // A new list each time, as if the page had been closed and opened.
    const alarms = new AlarmList(storage);
    alarms.setDaily('d1', utc('09:00:00'), inTokyo(time));
    return alarms.takeDaily(inTokyo(time));
  });
  expect(rings).toEqual(['09:00']);
  // A newly chosen time is read in the present time zone.
  expect(new AlarmList(storage).dailyMinute(inTokyo('07:30').toISOString())).toBe(450);
  clock.mockRestore();
});
