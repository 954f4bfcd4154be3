import { useEffect, useState } from 'react';
import { getExactAlarmAccess, getNotificationPermission } from '../notifications/notificationAccess';
import { device } from '../platform/device';

/** Calls `ask` when the screen opens and when the app returns to the front, for example from the system's settings. */
function useAnswer<Answer>(ask: () => Promise<Answer>): Answer | null {
  const [answer, setAnswer] = useState<Answer | null>(null);
  useEffect(() => {
    let isShown = true;
    const read = async () => {
      const now = await ask();
      if (isShown) setAnswer(now);
    };
    void read();
    const subscription = device().lifecycle.onChange((state) => {
      if (state === 'active') void read();
    });
    return () => {
      isShown = false;
      subscription.remove();
    };
  }, [ask]);
  return answer;
}

/** Null until the system has answered. */
export const useNotificationPermission = () => useAnswer(getNotificationPermission);

/** Null until the system has answered, and always on a device without the `alarms` module. */
export const useExactAlarmAccess = () => useAnswer(getExactAlarmAccess);
