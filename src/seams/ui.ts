import { seamOf } from './seam';

interface Ui {
  /** Tells the user that a write was refused: a warning haptic and an error toast with the text of this key. */
  showBlockedWrite(textKey: string): void;
}

export const uiSeam = seamOf<Ui>({ showBlockedWrite() {} });
