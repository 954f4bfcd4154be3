import type { TextKey } from '../i18n/i18n';
import { seamOf } from './seam';

interface Ui {
  /** Tells the user that a write was refused: a warning haptic and an error toast with the text of this key. */
  showBlockedWrite(textKey: TextKey): void;
}

export const uiSeam = seamOf<Ui>({ showBlockedWrite() {} });
