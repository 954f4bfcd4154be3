import { DBUpdateLastKeyboardHeight } from '../db/settingsRow';
import { composerCloses, composerOpens, editBegins, sessionEnds, sheetCloses, sheetOpens } from '../ui/sessionMotion';
import { keyboardHeightSV } from '../ui/sharedValues';
import type { Plans } from './plans';
import { editSessionOf, type SessionRow } from './sessionSelectors';
import {
  beginEdit,
  endSession,
  setComposerMenuVisible,
  setKeyboardHeight,
  setLastKeyboardHeight,
  setScheduleMenuVisible,
} from './sessionSlice';
import { holdSheetBody } from './sheetBodyHold';

/** The animated values that mirror the session: set before any screen draws the new state, so motion leads. */
export const sessionPlans: Plans = {
  [beginEdit.type]: ({ item }: { item: SessionRow }) => {
    if (!item?.id) return;
    editBegins(item.id);
    holdSheetBody();
  },

  [endSession.type]: (_payload, before) => {
    if (editSessionOf(before.nonPersistent)) holdSheetBody();
    sessionEnds();
  },

  [setComposerMenuVisible.type]: (visible: boolean) => {
    if (visible) composerOpens();
    else composerCloses();
  },

  [setScheduleMenuVisible.type]: (visible: boolean) => {
    if (visible) sheetOpens();
    else sheetCloses();
  },

  [setKeyboardHeight.type]: (height: number, _before, after) => {
    if (after.nonPersistent.keyboardHeight === height) keyboardHeightSV.set(height);
  },

  [setLastKeyboardHeight.type]: (_height: number, before, after) => {
    const { lastKeyboardHeight } = after.nonPersistent;
    if (lastKeyboardHeight === before.nonPersistent.lastKeyboardHeight) return;
    // The next keyboard is measured again, so a lost height costs nothing.
    DBUpdateLastKeyboardHeight(lastKeyboardHeight).catch(() => {});
  },

  'nonPersistent/resetAll': () => {
    keyboardHeightSV.set(0);
    sessionEnds();
  },
};
