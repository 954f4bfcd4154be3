import { expect, test } from 'vitest';
import { caretAfterRewrite } from './fieldCaret';

test.each([
  { edit: 'a letter typed at the end', typed: 'ABCDe|', text: 'ABCD-E|' },
  { edit: 'a letter taken out', typed: 'A|CD-EFGH', text: 'A|CDE-FGH' },
  { edit: 'a small letter in its place', typed: 'Ax|CDE-FGH', text: 'AX|CD-EFGH' },
  { edit: 'a letter typed before the hyphen', typed: 'ABCDx|-EF', text: 'ABCD-X|EF' },
  { edit: 'the hyphen taken out', typed: 'ABCD|EF', text: 'ABCD|-EF' },
  { edit: 'what is no letter', typed: '12.|34', text: '12|34' },
  { edit: 'a sign behind the last letter', typed: 'Ab_|', text: 'ab_|' },
])('$edit leaves the caret where it was', ({ typed, text }) => {
  const shown = text.replace('|', '');
  expect(caretAfterRewrite(typed.replace('|', ''), typed.indexOf('|'), shown)).toBe(text.indexOf('|'));
});
