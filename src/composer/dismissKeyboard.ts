import { device } from '../platform/device';

export function dismissKeyboard(): void {
  device().keyboard?.dismiss();
}
