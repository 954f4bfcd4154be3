import type { Lifecycle, LifecycleState } from '../../src/platform/system';
import { Listeners } from './listeners';

/** Only visibility counts. A window that merely lost the focus is still being looked at. */
export function createLifecycle(): Lifecycle {
  const changes = new Listeners<LifecycleState>();
  const current = () => (document.visibilityState === 'visible' ? 'active' : 'background');
  document.addEventListener('visibilitychange', () => changes.tell(current()));
  return { current, onChange: (callback) => changes.add(callback) };
}
