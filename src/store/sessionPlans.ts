import { DBUpdateLastKeyboardHeight } from '../db/settingsRow';
import {
  COMPOSER_FIELD_FLAP,
  composerFieldSV,
  composerFocusedSV,
  composerMenuVisibleSV,
  currentlyEditingTaskIdSV,
  keyboardHeightSV,
  scheduleMenuOpenRequestSV,
  scheduleSheetOpenSV,
} from '../ui/sharedValues';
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

function closeComposerValues(): void {
  composerMenuVisibleSV.set(0);
  composerFocusedSV.set(0);
  composerFieldSV.set(0);
}

/** The animated values that mirror the session: set before any screen draws the new state, so motion leads. */
export const sessionPlans: Plans = {
  [beginEdit.type]: ({ item }: { item: SessionRow }) => {
    if (!item?.id) return;
    currentlyEditingTaskIdSV.set(item.id);
    composerMenuVisibleSV.set(1);
    composerFieldSV.set(COMPOSER_FIELD_FLAP);
    holdSheetBody();
  },

  [endSession.type]: (_payload, before) => {
    if (editSessionOf(before.nonPersistent)) holdSheetBody();
    currentlyEditingTaskIdSV.set(null);
    scheduleSheetOpenSV.set(0);
    closeComposerValues();
  },

  [setComposerMenuVisible.type]: (visible: boolean) => {
    if (visible) composerMenuVisibleSV.set(1);
    else closeComposerValues();
  },

  [setScheduleMenuVisible.type]: (visible: boolean) => {
    scheduleSheetOpenSV.set(visible ? 1 : 0);
    if (visible) scheduleMenuOpenRequestSV.set(scheduleMenuOpenRequestSV.get() + 1);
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
    scheduleSheetOpenSV.set(0);
    closeComposerValues();
    currentlyEditingTaskIdSV.set(null);
  },
};
