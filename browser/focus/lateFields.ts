import { hearFirst } from './hearFirst';
import { HOLDS_KEYBOARD_MARK, textFieldIn } from './typingField';

// Safari opens the keyboard only for a field that is focused within a user gesture. The keyboard then stays while the
// focus moves on to another field.

/** How long to wait for the field: one that has not appeared by then never will, even on a slow phone. */
const LONGEST_WAIT_MS = 10_000;

/** Opens the keyboard for a field that will take the focus later. Text typed until then goes into that field. */
export function callKeyboard(): void {
  if (textFieldIn(document.activeElement)) return;
  const holder = document.createElement('input');
  holder.setAttribute(HOLDS_KEYBOARD_MARK, '');
  document.body.append(holder);
  holder.focus({ preventScroll: true });
  const waiting = setTimeout(() => holder.blur(), LONGEST_WAIT_MS);
  const passOn = () => {
    holder.remove();
    if (holder.value && textFieldIn(document.activeElement)) document.execCommand('insertText', false, holder.value);
  };
  holder.addEventListener('blur', () => {
    clearTimeout(waiting);
    // Runs once the new field has the focus and has selected the text to replace, but before any further key.
    queueMicrotask(passOn);
  });
}

/**
 * When the finger lifts after a long press that has opened a text field, focuses that field again. Safari opens no
 * keyboard for the first focus, which came from the long press's timer and not from a user gesture.
 */
export function refocusHeldFields(): void {
  let before: Element | null = null;
  hearFirst(window, 'touchstart', ({ touches }) => {
    if (touches.length === 1) before = document.activeElement;
  });
  hearFirst(window, 'touchend', () => {
    const field = textFieldIn(document.activeElement);
    if (field !== before) field?.focus({ preventScroll: true });
  });
}
