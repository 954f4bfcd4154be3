import { device } from './device';

/**
 * Opens the keyboard for a text field that will take the focus later; it closes again if none does. Call it while a
 * touch is handled: some phones open a keyboard at no other time.
 */
export function callKeyboard(): void {
  device().keyboard?.call?.();
}
