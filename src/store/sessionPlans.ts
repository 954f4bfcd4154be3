import { DBUpdateLastKeyboardHeight } from '../db/settingsRow';
import { dismissKeyboard } from '../platform/dismissKeyboard';
import { composerCloses, composerOpens, editBegins, sessionEnds, sheetCloses, sheetOpens } from '../ui/sessionMotion';
import { keyboardHeightSV } from '../ui/uiSharedValues';
import { plansOf } from './plans';
import refs from './refManager';
import { editSessionOf } from './sessionSelectors';
import { sessionSlice } from './sessionSlice';
import { holdSheetBody } from './sheetBodyHold';

/**
 * Copies the state of the composer, the edit and the action sheet into the shared values that animate them. It does so
 * before any screen re-renders, so that the animations start first.
 */
export const sessionPlans = plansOf(sessionSlice, {
  beginEdit({ item }) {
    if (!item?.id) return;
    editBegins(item.id);
    holdSheetBody();
  },

  endSession(_payload, before) {
    if (editSessionOf(before.nonPersistent)) holdSheetBody();
    sessionEnds();
  },

  setComposerMenuVisible(visible) {
    if (visible) composerOpens();
    else composerCloses();
  },

  setScheduleMenuVisible(visible) {
    if (visible) sheetOpens();
    else sheetCloses();
  },

  setKeyboardHeight(height, _before, after) {
    if (after.nonPersistent.keyboardHeight === height) keyboardHeightSV.set(height);
  },

  setLastKeyboardHeight(_height, before, after) {
    const { lastKeyboardHeight } = after.nonPersistent;
    if (lastKeyboardHeight === before.nonPersistent.lastKeyboardHeight) return;
    // A failure is ignored: the height is measured again when the keyboard next opens.
    DBUpdateLastKeyboardHeight(lastKeyboardHeight).catch(() => {});
  },

  resetAll() {
    // The unfinished text belongs to the user who has signed out, so it is deleted.
    dismissKeyboard();
    refs.clearComposerText?.();
    refs.clearEditedText?.();
    keyboardHeightSV.set(0);
    sessionEnds();
  },
});
