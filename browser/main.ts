import { restartWhenBroughtBack } from './backForwardCache';
import { hearNotificationTaps } from './notificationTaps';
import { adoptPhoneHabits } from './pageHabits';
import { needsPhoneFrame, showPhoneFrame } from './phoneFrame';
import { codeOf, showStartFailure } from './startFailure';
import { restartWhenResized } from './windowSize';

async function start(): Promise<void> {
  restartWhenBroughtBack();
  hearNotificationTaps();
  adoptPhoneHabits();
  restartWhenResized();
  // Loaded only now: the app's packages keep references to browser functions, some of which are replaced above.
  const { startPage } = await codeOf(() => import('./startPage'));
  await startPage();
}

if (needsPhoneFrame()) showPhoneFrame();
else start().catch(showStartFailure);
