import { sessionLive, sessionMotion } from '../ui/sessionMotion';
import { flapProgressSV, liveKeyboardHeightSV, sheetStandInSV } from '../ui/uiSharedValues';

/**
 * The animated values that `sessionHasParked` reads. Reactions pass them to it as an argument, since a reaction only
 * follows animated values that its own function mentions.
 */
export const sessionTraces = {
  session: sessionMotion,
  keyboard: liveKeyboardHeightSV,
  standIn: sheetStandInSV,
  // Without an on-screen keyboard, only this value moves the sheet.
  flap: flapProgressSV,
};

/** True when nothing of a writing session can be seen any more: keyboard, sheet and flap have left the screen. */
export function sessionHasParked({ session, keyboard, standIn, flap }: typeof sessionTraces): boolean {
  'worklet';
  return keyboard.get() <= 0.5 && standIn.get() <= 0.001 && flap.get() <= 0.001 && !sessionLive(session);
}
