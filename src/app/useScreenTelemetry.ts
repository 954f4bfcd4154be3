import { useCallback, useRef } from 'react';
import { monotonicNow } from '../lib/clock';
import { telemetry } from '../telemetry/telemetry';
import { navigationRef } from './navigation';

/** Reports each screen the user opens, and the time spent on the previous one. Sends route names, never parameters. */
export function useScreenTelemetry(): () => void {
  const last = useRef({ name: '', at: 0 });
  return useCallback(() => {
    if (!navigationRef.isReady()) return;
    const name = navigationRef.getCurrentRoute()?.name;
    const { name: from, at } = last.current;
    if (!name || name === from) return;

    const now = monotonicNow();
    last.current = { name, at: now };
    telemetry.crumb('nav', name);
    telemetry.metric('perf.nav.transition', from ? now - at : 0, { from: from || null, to: name });
    telemetry.track('nav.screen_view', { screen: name });
  }, []);
}
