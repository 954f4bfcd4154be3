import { textFieldIn } from './typingField';

/** By then an opened dialog is drawn. */
const DIALOG_DRAWN_MS = 100;
const MOST_FRAMES = 30;

const isHidden = (element: Element | null) => !!element?.closest('[aria-hidden="true"]');

/** A screen reader goes on where the focus is. Not to a button, which the key that is still held would press. */
function enterDialog(): void {
  const dialog = [...document.querySelectorAll<HTMLElement>('[aria-modal="true"]')].at(-1);
  if (!dialog || dialog.contains(document.activeElement)) return;
  dialog.tabIndex = -1;
  dialog.focus({ preventScroll: true });
}

/**
 * For who gets about by keys: an opened dialog takes the focus, and when a layer or a screen closes, the focus goes back to
 * the control that it was opened from. Gives a follower for each of the two, to be told their number at each change.
 */
export function createFocusReturn(): () => (depth: number) => void {
  /** What the tab key last reached. From a text field on its way nothing is opened that would lead back to it. */
  let control: HTMLElement | null = null;
  /** A finger or the mouse has ended the journey of the keys. */
  let isPointed = true;
  let lastKey = '';
  document.addEventListener(
    'keydown',
    ({ key }) => {
      lastKey = key;
      if (key === 'Tab') isPointed = false;
    },
    true,
  );
  document.addEventListener('focusin', ({ target }) => {
    if (!(target instanceof HTMLElement)) return;
    if (textFieldIn(target)) {
      if (lastKey === 'Tab') control = null;
      return;
    }
    control = target;
    isPointed = false;
  });
  document.addEventListener(
    'pointerdown',
    () => {
      control = null;
      isPointed = true;
    },
    true,
  );

  const returnTo = (origin: HTMLElement, frames = MOST_FRAMES) => {
    const active = document.activeElement;
    // What closes may still hold the focus, while a text field elsewhere has just been given it.
    if (!origin.isConnected || isPointed || (textFieldIn(active) && !isHidden(active))) return;
    if (!origin.checkVisibility({ visibilityProperty: true })) {
      // The screen below a closing one is drawn a few frames later.
      if (frames) requestAnimationFrame(() => returnTo(origin, frames - 1));
    } else if (!isHidden(origin)) {
      origin.focus({ preventScroll: true });
    }
  };

  return () => {
    const openedFrom: Array<HTMLElement | null> = [];
    return (depth) => {
      if (depth > openedFrom.length) {
        while (depth > openedFrom.length) openedFrom.push(control);
        if (!isPointed) setTimeout(enterDialog, DIALOG_DRAWN_MS);
        return;
      }
      const [origin] = openedFrom.splice(depth);
      if (origin) setTimeout(returnTo, 0, origin);
    };
  };
}
