import { device } from './device';

/**
 * To be called by whatever a touch leads to, if a text field takes the focus later than that. The keyboard then comes at
 * once, and goes again when no field does.
 */
export function callKeyboard(): void {
  device().keyboard?.call?.();
}
