import '../../browser/page.css';
import { adoptPhoneHabits } from '../../browser/pageHabits';

adoptPhoneHabits();
void import('./start');
