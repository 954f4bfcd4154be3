import { getState } from '../store/access';
import refs from '../store/refManager';
import { editSessionOf } from '../store/sessionSelectors';

// How the rest of the app reaches the text field in use: the one for edits while a row is edited, otherwise the one for
// new tasks.

export interface ComposerFieldHandle {
  focus(): void;
  blur(): void;
  isFocused(): boolean;
  /** Shows another item's text. Without `ink` the field keeps its text colour. */
  present(content: { text: string; ink?: string; capitalize?: string; focus?: boolean }): void;
  write(text: string, options?: { caret?: number }): void;
  clear(): void;
  /** Replaces only the part of the text that differs. */
  edit(text: string, caret?: number): void;
  recoverSuppressedPaste(): void;
}

export const dockField: { current: ComposerFieldHandle | null } = { current: null };
export const flapField: { current: ComposerFieldHandle | null } = { current: null };
/** The texts that the two fields hold at this moment. */
export const dockText = { current: '' };
export const flapText = { current: '' };

const flapHoldsSession = () => !!flapField.current && editSessionOf(getState().nonPersistent);

const sessionField: ComposerFieldHandle = {
  focus: () => current()?.focus(),
  blur: () => current()?.blur(),
  isFocused: () => !!current()?.isFocused(),
  present: (content) => current()?.present(content),
  write: (text, options) => current()?.write(text, options),
  clear: () => current()?.clear(),
  edit: (text, caret) => current()?.edit(text, caret),
  recoverSuppressedPaste: () => current()?.recoverSuppressedPaste(),
};

function current(): ComposerFieldHandle | null {
  return flapHoldsSession() ? flapField.current : dockField.current;
}

const sessionText = {
  get current() {
    return (flapHoldsSession() ? flapText : dockText).current;
  },
  set current(text: string) {
    (flapHoldsSession() ? flapText : dockText).current = text;
  },
};

export function installSessionField(): void {
  refs.composerInput = sessionField;
  refs.composerInputText = sessionText;
}

export function composerHoldsKeyboard(): boolean {
  return !!dockField.current?.isFocused() || !!flapField.current?.isFocused();
}
