import { useEffect, useState } from 'react';
import { device } from '../platform/device';

/** Asks when the screen opens and whenever the app comes back: the user may have been in the system's settings. */
function useAnswer<Answer extends string>(ask: () => Promise<unknown> | undefined, answers: readonly Answer[]) {
  const [answer, setAnswer] = useState<Answer | null>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: The question stays the same for the life of the screen.
  useEffect(() => {
    let isShown = true;
    const read = async () => {
      const now = await Promise.resolve(ask()).catch(() => null);
      if (isShown) setAnswer(answers.find((known) => known === now) ?? null);
    };
    void read();
    const subscription = device().lifecycle.onChange((state) => {
      if (state === 'active') void read();
    });
    return () => {
      isShown = false;
      subscription.remove();
    };
  }, []);
  return answer;
}

/** Null while unknown. */
export function useNotificationPermission(): 'granted' | 'denied' | 'undetermined' | null {
  return useAnswer(() => device().utils.getNotificationPermission(), ['granted', 'denied', 'undetermined']);
}

/** Null while unknown, and where the device has no alarms of its own. */
export function useExactAlarmAccess(): 'granted' | 'denied' | null {
  return useAnswer(() => device().alarms?.getExactAlarmAccess(), ['granted', 'denied']);
}
