import { expect, test } from 'vitest';
import { editLinkCode, formatLinkCode, isLinkCode, isWholeLinkCode, parseTolvoLink, requesterLabel } from './linkCodes';

test.each([
  ['TOLVO://Device-Link?code=ab12', 'ab12'],
  ['  tolvo://device-link?code=%20AB12%20 ', 'AB12'],
  ['tolvo://device-link/more?x=1&code=K1&code=K2', 'K2'],
  ['tolvo://device-link?code=a=b', 'a'],
  ['tolvo://device-link?code=K1?code=K2', 'K1'],
  ['tolvo://today?code=K1', null],
  ['tolvo:/device-link?code=K1', null],
  ['https://device-link?code=K1', null],
  ['tolvo://device-link', null],
  ['tolvo://device-link?code=', null],
  ['tolvo://device-link?Code=K1', null],
  ['tolvo://device-link?code=%E0%A4', null],
  ['tolvo://device-link?code=K1&x=%', null],
  ['tolvo://device-link?__proto__=K1', null],
  [`tolvo://device-link?code=${'K'.repeat(3000)}`, null],
  [['tolvo://device-link?code=K1'], null],
])('%s holds the code %s', (scanned, code) => {
  expect(parseTolvoLink(scanned)).toBe(code);
});

test.each([
  ['abcd efgh', 'ABCD-EFGH', true],
  ['ABCD-EFG', 'ABCD-EFG', false],
  ['ABCDEF', 'ABCD-EF', false],
  ['ABCD-', 'ABCD', false],
  ['ąbčd-1234 56789', 'BD12-3456', true],
])('typing "%s" shows %s', (typed, shown, isWhole) => {
  expect([formatLinkCode(typed), isWholeLinkCode(formatLinkCode(typed))]).toEqual([shown, isWhole]);
});

test.each([
  { edit: 'a letter typed in its middle', typed: 'ABXCD-EFGH', code: 'ABCD-EFGH' },
  { edit: 'a letter taken out', typed: 'ACD-EFGH', code: 'ACDE-FGH' },
  { edit: 'another code pasted over it', typed: ' 1234-5678\n', code: '1234-5678' },
])('a whole code after $edit', ({ typed, code }) => {
  expect(editLinkCode('ABCD-EFGH', typed)).toBe(code);
});

test('a code that would change the address of the call is none', () => {
  expect(['AB12', 'a/b?c', '.', ' .. ', '', ['AB12'], undefined].map(isLinkCode)).toEqual([
    true,
    true,
    false,
    false,
    false,
    false,
    false,
  ]);
});

const CHROME = 'AppleWebKit/537.36 (KHTML, like Gecko) Chrome/140.0.0.0';
test.each([
  [`Mozilla/5.0 (Windows NT 10.0; Win64; x64) ${CHROME} Safari/537.36`, 'Chrome on Windows'],
  [`Mozilla/5.0 (Windows NT 10.0; Win64; x64) ${CHROME} Safari/537.36 Edg/140.0`, 'Edge on Windows'],
  [`Mozilla/5.0 (Linux; Android 16; Pixel 9) ${CHROME} Mobile Safari/537.36`, 'Chrome on Android'],
  ['Mozilla/5.0 (iPhone; CPU iPhone OS 18_0 like Mac OS X) Version/18.0 Mobile/15E148 Safari/604.1', 'Safari on iOS'],
  ['Mozilla/5.0 (X11; Linux x86_64; rv:140.0) Gecko/20100101 Firefox/140.0', 'Firefox on Linux'],
  ['curl/8.0 <b>your own phone</b>', 'Browser'],
  ['', 'Unknown device'],
  [null, 'Unknown device'],
])('%s reads "%s"', (userAgent, label) => {
  expect(requesterLabel(userAgent)).toBe(label);
});
