import { expect, test } from 'vitest';
import { withPickedPart } from './TimeWheel';

const at = (time: string) => new Date(`2026-03-10T${time}`);

test.each([
  { pick: 'twelve in the morning is midnight', from: '07:30', part: 'hour', index: 11, is24: false, to: '00:30' },
  { pick: 'twelve in the afternoon is noon', from: '19:30', part: 'hour', index: 11, is24: false, to: '12:30' },
  { pick: 'the other half of the day', from: '07:30', part: 'period', index: 1, is24: false, to: '19:30' },
  { pick: 'an hour of the long clock', from: '07:30', part: 'hour', index: 23, is24: true, to: '23:30' },
  { pick: 'a minute, and no seconds', from: '07:30:25.400', part: 'minute', index: 5, is24: true, to: '07:05' },
] as const)('$pick', ({ from, part, index, is24, to }) => {
  expect(withPickedPart(at(from), part, index, is24)).toEqual(at(to));
});
