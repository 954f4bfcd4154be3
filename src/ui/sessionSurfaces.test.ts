import { expect, test } from 'vitest';
import { grabberInkOf, menuSurfaceTokens } from './sessionSurfaces';

const DARK = '43, 26, 13';
const LIGHT = '255, 255, 255';

test.each([
  { panel: '#7BA5FF', ink: DARK, muted: 0.76, faint: 0.58, tile: [LIGHT, 0.09], solid: '#7397e7', grabber: '#657ebb' },
  { panel: '#4a6cc4', ink: LIGHT, muted: 0.93, faint: 0.64, tile: [LIGHT, 0.04], solid: '#5c7bca', grabber: '#7d95d5' },
  { panel: '#ffffff', ink: DARK, muted: 0.61, faint: 0.55, tile: [DARK, 0.05], solid: '#eae8e7', grabber: '#c4bfbb' },
])('inks and fills on $panel', ({ panel, ink, muted, faint, tile, solid, grabber }) => {
  const tokens = menuSurfaceTokens(panel);
  expect(tokens).toMatchObject({
    inkMuted: `rgba(${ink}, ${muted})`,
    inkFaint: `rgba(${ink}, ${faint})`,
    tileFill: `rgba(${tile.join(', ')})`,
    raisedSurfaceSolid: solid,
  });
  expect(grabberInkOf(tokens)).toBe(grabber);
});

test('a panel on which no lighter ink reads gets the full ink', () => {
  expect(menuSurfaceTokens('#c25640').inkMuted).toBe('#ffffff');
});

test('an unreadable panel stays as it is', () => {
  const tokens = menuSurfaceTokens('transparent');
  expect(tokens).toMatchObject({ ink: '#ffffff', inkMuted: '#ffffff', raisedSurfaceSolid: 'transparent' });
  expect(tokens.tileFill).toBe('rgba(255, 255, 255, 0.08)');
  expect(grabberInkOf(tokens)).toBe('rgba(255, 255, 255, 0.28)');
});
