import { closeDraft } from '../composer/draftSession';
import { rowEditPending } from '../composer/editStartGate';
import { dockText } from '../composer/sessionField';
import { dismissKeyboard } from '../platform/dismissKeyboard';
import { getState, getStore } from '../store/access';
import { countGesture, GESTURE } from '../store/gestures';
import { afterHeldRender, sessionEdge } from '../store/heldView';
import { composerSessionOf, draftSessionOf } from '../store/sessionSelectors';
import { endSession } from '../store/sessionSlice';

const sessionLives = () => composerSessionOf(getState().nonPersistent);

/** Ends whatever is being written or edited; the fields save their text as they lose the focus. */
export function closeSession(): void {
  dismissKeyboard();
  const store = getStore();
  if (!store) return;
  const end = () => {
    const run = () => {
      if (draftSessionOf(getState().nonPersistent)) closeDraft(store, dockText.current);
      else store.dispatch(endSession());
    };
    if (!sessionLives()) run();
    else if (getState().nonPersistent.keyboardHeight > 0) sessionEdge(run, { expects: 'down' });
    else sessionEdge(run);
  };
  if (sessionLives()) afterHeldRender(end);
  else end();
}

export function dismissSession(): void {
  if (sessionLives()) countGesture(GESTURE.closeTapOutside);
  closeSession();
}

/** Ends the writing session at a tap anywhere on the screen, unless that same tap has just begun to edit a row. */
export function dismissSessionByTap(): void {
  if (!rowEditPending()) dismissSession();
}

export function dismissSessionByDrag(): void {
  if (sessionLives()) countGesture(GESTURE.closeDrag);
  closeSession();
}
