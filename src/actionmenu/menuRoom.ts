import { clamp } from '../lib/rubberBand';

// Which strips, of photos or people, fit between the calendar and the list pills while the action sheet is open.

export const ASSIGNEE_STRIP_HEIGHT = 56;
export const ATTACHMENT_STRIP_HEIGHT = 91;
/** How much empty space the strips and the pills have at their top. This space may overlap the calendar. */
const ATTACHMENT_INK_INSET = 0;
const ASSIGNEE_INK_INSET = 8;
const PILLS_INK_INSET = 9;

export interface MenuFit {
  photos: boolean;
  people: boolean;
}

const MENU_ROOM_ALL: MenuFit = Object.freeze({ photos: true, people: true });
const PHOTOS_ALONE: MenuFit = { photos: true, people: false };

/** The free height between the open month grid and the pills on the composer; may be negative. */
export function menuRoomFor(of: {
  screenHeight: number;
  seat: number;
  composerHeight: number;
  pillsHeight: number;
  calendarBottom: number;
}): number {
  'worklet';
  return of.screenHeight - of.seat - of.composerHeight - of.pillsHeight - of.calendarBottom;
}

/**
 * How much of the free height above the pills is taken: by additional lines of text, which push the pills up, and by
 * the strips in `shown`.
 */
function inkAbovePills(textGrowth: number, shown: MenuFit): number {
  'worklet';
  const { photos, people } = shown;
  const inset = photos ? ATTACHMENT_INK_INSET : people ? ASSIGNEE_INK_INSET : PILLS_INK_INSET;
  return textGrowth + (people ? ASSIGNEE_STRIP_HEIGHT : 0) + (photos ? ATTACHMENT_STRIP_HEIGHT : 0) - inset;
}

export interface MenuSpace {
  room: number;
  /** The height gained by folding the month grid to one week. */
  fold: number;
  textGrowth: number;
  photos: boolean;
}

/** Whether the month must fold to one week: to make room for photos, or since the pills would cover its last weeks. */
export function menuFoldsGrid({ room, fold, textGrowth, photos }: MenuSpace): boolean {
  'worklet';
  if (fold <= 0) return false;
  const growth = Math.max(textGrowth, 0);
  const photosShow = photos && inkAbovePills(growth, PHOTOS_ALONE) <= room + fold;
  return inkAbovePills(growth, { photos: photosShow, people: false }) > room;
}

export function menuRoomFit(space: MenuSpace & { menuOpen: boolean }): MenuFit {
  'worklet';
  const { menuOpen, room, fold, photos } = space;
  if (!menuOpen) return MENU_ROOM_ALL;
  const growth = Math.max(space.textGrowth, 0);
  const photosFit = inkAbovePills(growth, PHOTOS_ALONE) <= room + Math.max(fold, 0);
  const left = menuFoldsGrid(space) ? room + fold : room;
  return { photos: photosFit, people: inkAbovePills(growth, { photos: photos && photosFit, people: true }) <= left };
}

/**
 * How far the text field may grow while the sheet is open. One week of the calendar and the photos take precedence,
 * since the whole text can be read once the keyboard is back.
 */
export function menuTextRoomFor({ room, fold, photos }: Omit<MenuSpace, 'textGrowth'>): number {
  'worklet';
  const left = room + Math.max(fold, 0);
  const photosFit = photos && inkAbovePills(0, PHOTOS_ALONE) <= left;
  return left - inkAbovePills(0, { photos: photosFit, people: false });
}

/** How far the sheet can be pulled up before the strips above it reach a calendar that is folded to one week. */
export function menuLiftRoomFor({
  room,
  fold,
  fit,
  textGrowth,
  photos,
  people,
}: MenuSpace & { fit: MenuFit; people: boolean }): number {
  'worklet';
  return (
    room + fold - inkAbovePills(Math.max(textGrowth, 0), { photos: photos && fit.photos, people: people && fit.people })
  );
}

/** How far the sheet moves down to uncover the month grid. `folded` is the share of the grid that is folded away. */
export function sheetWayFor(of: { liftRoom: number; fold: number; folded: number; seat: number }): number {
  'worklet';
  return clamp(of.fold - of.liftRoom, 0, of.seat) * (1 - clamp(of.folded, 0, 1));
}

export function menuRoomChanged(a: MenuFit | null | undefined, b: MenuFit | null | undefined): boolean {
  'worklet';
  return !a || !b || a.photos !== b.photos || a.people !== b.people;
}
