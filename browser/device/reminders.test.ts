import { expect, test, vi } from 'vitest';
import { memoryStorage } from '../../tests/memoryStorage';
import { openTestApp } from '../../tests/testApp';
import { createReminders } from './reminders';

test('a reminder that falls due while the alarms are listed rings, and is not listed as one to cancel', async () => {
  vi.useFakeTimers({ toFake: ['Date', 'setInterval'] });
  const time = '2026-12-22T10:00:00.000Z';
  vi.setSystemTime('2026-12-22T09:59:59.000Z');
  await openTestApp({ tasks: [{ id: 'milk', text: 'Milk', dateString: '2026-12-22', time }] });
  vi.stubGlobal('localStorage', memoryStorage());
  vi.stubGlobal('document', { addEventListener() {} });
  const rang: string[] = [];
  const shownIds = vi.fn(async (): Promise<string[]> => []);
  const reminders = createReminders({ show: ({ id }) => void rang.push(id), withdraw() {}, shownIds });
  reminders.startRinging();
  await reminders.scheduleNotification('milk', 'Milk', time, 0);
  // Each of the two calls has rung what was due, which was nothing.
  await vi.waitFor(() => expect(shownIds).toHaveBeenCalledTimes(2));

  shownIds.mockImplementationOnce(async () => {
    vi.setSystemTime(time);
    return [];
  });
  expect(await reminders.getPendingReminders()).toBe('[]');
  expect(rang).toEqual(['milk']);
});
