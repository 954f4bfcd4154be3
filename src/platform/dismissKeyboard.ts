import { device } from './device';

export function dismissKeyboard(): void {
  device().keyboard?.dismiss();
}
