import { expect, test } from 'vitest';
import {
  contrastRatio,
  deepenToContrast,
  flattenOver,
  INK_DARK,
  INK_LIGHT,
  matchingAlpha,
  onColorFor,
  parseColor,
  withAlpha,
} from './colorContrast';
import { darkTheme, lightTheme } from './colorThemes';

test.each([
  ['#abc', [170, 187, 204]],
  [' #AABBCC ', [170, 187, 204]],
  ['rgb(170,187,204)', [170, 187, 204]],
  ['rgba(10, 20, 30, 0.5)', [10, 20, 30]],
  ['#aabbccdd', null],
  ['aabbc', null],
  ['red', null],
  [undefined, null],
])('%s read as a colour', (text, expected) => {
  expect(parseColor(text)).toEqual(expected);
});

test('contrast and the ink on a fill', () => {
  expect(contrastRatio('#ffffff', '#000000')).toBeCloseTo(21);
  expect(contrastRatio('red', '#000000')).toBe(1);
  expect(['#ffffff', '#000000', '#FCBB2C', 'red'].map(onColorFor)).toEqual([INK_DARK, INK_LIGHT, INK_DARK, INK_LIGHT]);
});

test.each([
  { case: 'too pale', color: '#FCBB2C', backgrounds: ['#f7f5ef'], expected: '#b38321' },
  { case: 'dark enough as it stands', color: '#a00', backgrounds: ['#f7f5ef'], expected: '#a00' },
  { case: 'not a hex text', color: 'rgb(252,187,44)', backgrounds: ['#f7f5ef'], expected: INK_DARK },
  { case: 'on a background that nothing passes', color: '#FCBB2C', backgrounds: ['blue'], expected: INK_DARK },
])('a list colour $case is deepened', ({ color, backgrounds, expected }) => {
  expect(deepenToContrast(color, INK_DARK, backgrounds, 3)).toBe(expected);
});

test('opacities', () => {
  expect(flattenOver(lightTheme.colors.line2, lightTheme.colors.bgCanvas)).toBe('#dfdbd4');
  expect(flattenOver('rgb(1,2,3)', '#ffffff')).toBe('rgb(1,2,3)');
  expect(withAlpha('#abc', 0.5)).toBe('rgba(170, 187, 204, 0.5)');
  expect(withAlpha('rgba(10,20,30,0.9)', 0)).toBe('rgba(10, 20, 30, 0)');
  const dayAlpha = [lightTheme, darkTheme].map(({ colors: { textPrimary, textDim, background } }) =>
    matchingAlpha(textPrimary, textDim, 0.3, background),
  );
  expect(dayAlpha[0]).toBeCloseTo(0.211, 3);
  expect(dayAlpha[1]).toBeCloseTo(0.196, 3);
  expect(matchingAlpha('#fff', '#000', 0.4, '#ffffff')).toBe(0.4);
});
