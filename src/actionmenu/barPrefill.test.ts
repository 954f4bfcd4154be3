import { expect, test } from 'vitest';
import { barPrefillOf, keepsDraft } from './barPrefill';

test.each([
  { composer: 'white space around a word', text: '  milk ', name: 'milk', prefill: 'milk', keeps: false },
  { composer: 'another name than was typed', text: 'milk', name: 'Shopping', prefill: 'milk', keeps: true },
  { composer: 'nothing', text: ' ', name: 'Shopping', prefill: '', keeps: false },
  { composer: 'more than the name holds', text: 'milk and eggs', name: 'milk a', prefill: 'milk a', keeps: true },
  { composer: 'an emoji across the limit', text: 'milk!🥛', name: 'milk!', prefill: 'milk!', keeps: true },
])('$composer', ({ text, name, prefill, keeps }) => {
  const found = barPrefillOf(text, 6);
  expect(found.text).toBe(prefill);
  expect(keepsDraft(found, name)).toBe(keeps);
});
