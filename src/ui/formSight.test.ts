import { expect, test } from 'vitest';
import { sightScrollFor } from './formSight';

// A low phone: the form's header ends at 56, and the keyboard begins at 308.
const band = { bandTop: 56, bandBottom: 308 };

test.each([
  { field: 'in the middle of the room', top: 100, height: 50, below: 100, scroll: 0 },
  { field: 'under the keyboard', top: 400, height: 50, below: 100, scroll: 242 },
  { field: 'that needs more below it than there is room', top: 200, height: 50, below: 280, scroll: 144 },
  { field: 'above the band', top: 20, height: 50, below: 280, scroll: -36 },
  { field: 'higher than the band, which shows its beginning', top: 100, height: 400, below: 0, scroll: 44 },
])('a field $field', ({ scroll, field: _, ...place }) => {
  expect(sightScrollFor({ ...place, ...band })).toBe(scroll);
});
