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
  // The app's code and its packages load only now: they take some functions of the page over as they find them.
  const { startPage } = await codeOf(() => import('./startPage'));
  await startPage();
}

if (needsPhoneFrame()) showPhoneFrame();
else start().catch(showStartFailure);
