import { textFieldIn } from './typingField';

/**
 * For who gets about by keys: when a layer closes, the focus goes back to the control that it was opened from. To be
 * called at each change of the layers.
 */
export function createFocusReturn(): (opened: boolean) => void {
  /** What the tab key last reached; a finger or the mouse ends its journey, and so does a text field on its way. */
  let control: HTMLElement | null = null;
  let lastKey = '';
  document.addEventListener(
    'keydown',
    ({ key }) => {
      lastKey = key;
    },
    true,
  );
  document.addEventListener('focusin', ({ target }) => {
    if (!(target instanceof HTMLElement)) return;
    if (!textFieldIn(target)) control = target;
    else if (lastKey === 'Tab') control = null;
  });
  document.addEventListener(
    'pointerdown',
    () => {
      control = null;
    },
    true,
  );

  const openedFrom: Array<HTMLElement | null> = [];
  return (opened) => {
    if (opened) {
      openedFrom.push(control);
      return;
    }
    const origin = openedFrom.pop();
    setTimeout(() => {
      if (origin?.isConnected && control && !textFieldIn(document.activeElement)) origin.focus({ preventScroll: true });
    });
  };
}
