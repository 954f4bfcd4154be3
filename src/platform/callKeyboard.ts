import { device } from './device';

/**
 * To be called while a touch is handled, if a text field takes the focus only later. The keyboard then comes at once, and
 * goes again when no field does.
 */
export function callKeyboard(): void {
  device().keyboard?.call?.();
}
