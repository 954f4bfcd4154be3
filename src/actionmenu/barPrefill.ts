import { useState } from 'react';
import refs from '../store/refManager';

const HIGH_SURROGATE = /[\uD800-\uDBFF]$/;

export interface BarPrefill {
  /** The composer's text, cut to the length that the form's text field allows. */
  text: string;
  /** Whether the composer's text had to be cut to fit. */
  isCut: boolean;
}

/** `max` counts UTF-16 code units, as the text field does; no surrogate pair is split. */
export function barPrefillOf(composerText: string, max: number): BarPrefill {
  const whole = composerText.trim();
  return { text: whole.slice(0, max).replace(HIGH_SURROGATE, ''), isCut: whole.length > max };
}

/** Reads the composer's text once, when the pane opens. */
export function useBarPrefill(max: number): BarPrefill {
  const [prefill] = useState(() => barPrefillOf(refs.composerInputText?.current ?? '', max));
  return prefill;
}

/** Whether the composer keeps its text after a list or bookmark is added: not if the whole text became the name. */
export function keepsDraft({ text, isCut }: BarPrefill, name: string): boolean {
  return text !== '' && (isCut || name !== text);
}
