import { beginAtAskedDate } from '../shownTime';

beginAtAskedDate();
