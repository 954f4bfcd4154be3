import { expect, test } from 'vitest';
import { isolated } from './bidi';

test.each([
  { name: 'Ąžuolas 7 (家族) 👨‍👩‍👧!', what: 'letters that run to the right', isWrapped: false },
  { name: 'עבודה', what: 'Hebrew', isWrapped: true },
  { name: 'Home بيت', what: 'Arabic at its end', isWrapped: true },
  { name: '𞤀𞤣𞤤𞤢𞤥', what: 'Adlam, beyond the first plane', isWrapped: true },
  { name: 'Anna \u202eowner', what: 'an override that would turn the rest of the sentence', isWrapped: true },
])('a name with $what keeps the words around it in order', ({ name, isWrapped }) => {
  expect(isolated(name)).toBe(isWrapped ? `\u2068${name}\u2069` : name);
});
