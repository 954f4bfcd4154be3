import { expect, test } from 'vitest';
import { menuFoldsGrid, menuLiftRoomFor, menuRoomFit, menuTextRoomFor, sheetWayFor } from './menuRoom';

test.each([
  { room: -20, growth: 0, photos: true, folds: true, fit: [true, true], lift: 35 },
  { room: 40, growth: 0, photos: true, folds: true, fit: [true, true], lift: 95 },
  { room: -20, growth: 40, photos: true, folds: true, fit: [true, false], lift: 51 },
  { room: 140, growth: 0, photos: true, folds: false, fit: [true, false], lift: 251 },
  { room: -80, growth: 0, photos: true, folds: true, fit: [true, false], lift: 31 },
  { room: -20, growth: 100, photos: true, folds: true, fit: [false, true], lift: 34 },
  // Without photos: the pills cover the month's last weeks, end right below them, or are pushed over them by the text.
  { room: -20, growth: 0, photos: false, folds: true, fit: [true, true], lift: 134 },
  { room: -9, growth: 0, photos: false, folds: false, fit: [true, false], lift: 202 },
  { room: 30, growth: 40, photos: false, folds: true, fit: [true, true], lift: 144 },
  // In a window so low that even the week is covered, the month folds as well: showing it would not help.
  { room: -230, growth: 0, photos: true, folds: true, fit: [false, false], lift: -19 },
])('room $room with growth $growth, photos $photos', ({ room, growth, photos, folds, fit: [a, b], lift }) => {
  const space = { room, fold: 202, textGrowth: growth, photos };
  const fit = menuRoomFit({ ...space, menuOpen: true });
  expect(menuFoldsGrid(space)).toBe(folds);
  expect(fit).toEqual({ photos: a, people: b });
  expect(menuLiftRoomFor({ ...space, fit, people: true })).toBe(lift);
});

test.each([
  { above: 'the week alone', room: -120, photos: false, left: 91 },
  { above: 'photos', room: -100, photos: true, left: 11 },
  { above: 'photos that have no room themselves', room: -120, photos: true, left: 91 },
])('a text may grow until it would cover $above', ({ room, photos, left }) => {
  expect(menuTextRoomFor({ room, fold: 202, photos })).toBe(left);
});

test.each([
  { month: 'folded', folded: 1, liftRoom: 130, way: 0 },
  { month: 'half open', folded: 0.5, liftRoom: 130, way: 36 },
  { month: 'open', folded: 0, liftRoom: 130, way: 72 },
  { month: 'open where it has room', folded: 0, liftRoom: 240, way: 0 },
  { month: 'open in a window too low for both', folded: 0, liftRoom: -150, way: 320 },
])('for a month that is $month the sheet goes down by $way', ({ folded, liftRoom, way }) => {
  expect(sheetWayFor({ liftRoom, fold: 202, folded, seat: 320 })).toBe(way);
});
