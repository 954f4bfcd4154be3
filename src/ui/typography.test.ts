import { expect, test } from 'vitest';
import { mono, sans, userText } from './typography';

test.each([
  { weight: 'bold', family: 'Inter-Bold' },
  { weight: 650, family: 'Inter-SemiBold' },
  { weight: '600', italic: true, family: 'Inter-BoldItalic' },
  { weight: '500', italic: true, family: 'Inter-Italic' },
  { weight: 'abc', family: 'Inter-Regular' },
])('typed text of weight $weight', ({ family, ...options }) => {
  expect(userText(15, options)).toMatchObject({ fontFamily: family, letterSpacing: -0.0067 * 15 });
});

test("a caller's own fields win", () => {
  expect(mono(12, '400', { fontVariant: ['small-caps'] }).fontVariant).toEqual(['small-caps']);
  expect(userText(15, {}, { letterSpacing: 1 }).letterSpacing).toBe(1);
  expect(sans(12, 'normal').fontFamily).toBe('Inter-Regular');
});
