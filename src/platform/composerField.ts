import type { ComponentType, Ref } from 'react';

/**
 * Commands run in the order of the calls. Positions count UTF-16 code units. If `selectionStart` or `caret` is −1, the
 * field itself decides where the caret goes.
 */
export interface ComposerFieldCommands {
  /** The tag by which keyboard events name the field. */
  readonly tag: number;
  present(text: string, revision: number, ink: string | null, capitalize: string, focus: boolean): void;
  write(text: string, revision: number, selectionStart: number, selectionEnd: number): void;
  replaceRange(start: number, end: number, text: string, caret: number, revision: number): void;
  focus(): void;
  blur(): void;
  /** A paste of media holds back the text that came with it. This inserts that text, and reports the change. */
  recoverSuppressedPaste(): void;
  /** Whether only one line of the text shows, cut off with an ellipsis. */
  setRestLine(restLine: boolean): void;
  setInks(ink: string, placeholderInk: string): void;
}

/** The field holds its own text. It reports changes by the user and `recoverSuppressedPaste`, not by other commands. */
export interface ComposerFieldEvents {
  onFieldChange(event: { text: string; start: number; end: number }): void;
  onFieldSelection(event: { start: number; end: number }): void;
  onFieldSize(event: { height: number; lines: number; fitsInline: boolean }): void;
  onFieldFocus(): void;
  onFieldBlur(event: { text: string }): void;
  /** Called for the return key, except while it belongs to an IME composition. */
  onFieldSubmit(event: { text: string }): void;
  onFieldPasteMedia(event: { itemCount: number; suppressedText: string }): void;
}

export interface ComposerFieldProps extends ComposerFieldEvents {
  ref: Ref<ComposerFieldCommands>;
  /** The initial text as JSON {t, r}: `t` is the text, `r` its revision. */
  seed: string;
  ink?: string;
  placeholderInk?: string;
  caretInk?: string;
  placeholder: string;
  /** How a changed placeholder rolls in: 1 from below, −1 from above, 0 without animation. */
  placeholderRoll: number;
  /** How many leading characters stay in place while the rest of the placeholder rolls. */
  placeholderStay: number;
  capitalize: string;
  /** When false, presses go through to what lies behind the field. */
  editable: boolean;
  acceptsMedia: boolean;
  maxLines: number;
  /** A text of one line fits beside the controls (`fitsInline`) if it is no wider than this. 0 means no limit. */
  inlineWidth: number;
  fontScale: number;
  reduceMotion: boolean;
  /** Whether a developer is recording what the field does. */
  probe: boolean;
  right: number;
  height: number;
  nativeID?: string;
  accessibilityLabel?: string;
}

/** The composer's native text field. `contract` is the version of its commands and events. */
export interface TolvoComposerField {
  contract: number;
  View: ComponentType<ComposerFieldProps>;
}
