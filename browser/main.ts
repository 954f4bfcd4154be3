import { hearNotificationTaps } from './notificationTaps';
import { adoptPhoneHabits } from './pageHabits';
import { needsPhoneFrame, showPhoneFrame } from './phoneFrame';
import { restartWhenResized } from './windowSize';

if (needsPhoneFrame()) {
  showPhoneFrame();
} else {
  hearNotificationTaps();
  adoptPhoneHabits();
  restartWhenResized();
  // The app's code and its packages load only now: they take some functions of the page over as they find them.
  void import('./startPage').then(({ startPage }) => startPage());
}
