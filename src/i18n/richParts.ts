import type { TFunction } from 'i18next';
import type { TextKey } from './i18n';

/** A piece of a translated sentence, in reading order. */
export interface RichPart {
  text: string;
  /** Whether the piece is drawn in semibold. */
  strong: boolean;
}

interface RichOptions {
  /** The names of the values that are drawn in semibold. */
  strong?: readonly string[];
  /** Values that do not become pieces of their own, but stay in the text around them, such as a count. */
  plain?: Record<string, unknown>;
}

/** The first marker's character code, in Unicode's private use area. The texts contain no such characters. */
const FIRST_MARKER = 0xe000;

/**
 * Translates a text with a marker in place of each value, and then puts the values in. So a value may contain any
 * characters, and stand wherever the language places it.
 */
export function richParts(
  t: TFunction,
  key: TextKey,
  values: Record<string, unknown> = {},
  { strong = [], plain }: RichOptions = {},
): RichPart[] {
  const names = Object.keys(values);
  const markers = Object.fromEntries(
    names.map((name, index) => [name, String.fromCharCode(FIRST_MARKER + index)] as const),
  );
  const parts: RichPart[] = [];
  let text = '';
  const endText = () => {
    if (text) parts.push({ text, strong: false });
    text = '';
  };
  for (const character of t(key, { ...plain, ...markers }) as string) {
    const name = names[character.charCodeAt(0) - FIRST_MARKER];
    if (name === undefined) text += character;
    else {
      endText();
      parts.push({ text: String(values[name] ?? ''), strong: strong.includes(name) });
    }
  }
  endText();
  return parts;
}
