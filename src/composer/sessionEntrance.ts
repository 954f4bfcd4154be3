import { Easing } from 'react-native-reanimated';
import { FLAP_LEADS } from '../ui/sessionMotion';

// Where the action sheet and the flap (the panel on its top edge) are while a writing session begins or ends, and how
// far the composer is coloured. Heights are points from the bottom of the screen.

export const FLAP_MS = 180;
export const FLAP_EASING = Easing.out(Easing.cubic);
export const ENTRANCE_LAYOUT_MS = 150;
/** If true, the pill takes on its colour only as fast as the panel behind it appears. */
const COLOUR_FOLLOWS_FLAP = true;

const GONE = 0.001;
const DOWN = 0.5;

export interface FlapPlace {
  /** The action sheet's height. */
  seat: number;
  keyboard: number;
  /** How far the sheet fills the keyboard's place, 0 to 1. */
  standIn: number;
  flap: number;
  flapBase: number;
  inset?: number;
}

const baseOf = (keyboard: number, standIn: number, seat: number) => {
  'worklet';
  return Math.max(keyboard, standIn * seat);
};

/**
 * How much of the panel on the sheet's top edge shows, 0 to 1. It appears as the keyboard or the sheet begins to rise.
 */
export function flapShown({ seat, keyboard, standIn, flap, flapBase, inset = 0 }: FlapPlace): number {
  'worklet';
  let reach = 1;
  if (flapBase >= 0) {
    const through = flapBase > 0 ? Math.min(flapBase, inset) : inset;
    if (through > 0) reach = Math.min(1, baseOf(keyboard, standIn, seat) / through);
  }
  return Math.min(flap, reach);
}

/** How far below its resting place the sheet is drawn, together with the panel on its top edge. */
export function sheetTranslateY(place: FlapPlace & { ext: number; drag: number }): number {
  'worklet';
  const { seat, ext, inset = 0, keyboard, standIn, drag } = place;
  const base = baseOf(keyboard, standIn, seat);
  const clearance = Math.max(0, inset - base);
  return seat + ext - base - flapShown(place) * (ext + clearance) + drag;
}

export interface Handover {
  open: boolean;
  session: boolean;
  seat: number;
  kb: number;
  settled: number;
  standIn: number;
  glued: boolean;
}

/**
 * How far a closing sheet should fill the keyboard's place, 0 to 1, until the keyboard is back there. Null leaves
 * `standIn` as it is.
 */
export function standInHandover({ open, session, seat, kb, settled, standIn, glued }: Handover): number | null {
  'worklet';
  if (open || !session || standIn <= 0) return null;
  if (kb >= standIn * seat - 1 || glued) return 0;
  return standIn >= 1 && settled > DOWN && seat > 0 ? settled / seat : null;
}

export function flapBaseAtStart(flapBase: number, live: number, target: number, flap: number): number {
  'worklet';
  if (live > DOWN || target <= DOWN) return flapBase;
  return flapBase < 0 && flap > 0 ? flapBase : 0;
}

export function flapBaseUnderFinger(height: number): number {
  'worklet';
  return height > DOWN ? height : FLAP_LEADS;
}

export function flapBaseAtEnd(flapBase: number, height: number): number {
  'worklet';
  return height > DOWN ? height : flapBase;
}

export function flapArms({
  session,
  kb,
  target,
  settled,
  leads = false,
}: {
  session: boolean;
  kb: number;
  target: number;
  settled: number;
  leads?: boolean;
}): boolean {
  'worklet';
  if (!session) return false;
  return leads || (target > 1 && settled < 0) || kb > DOWN || settled > DOWN;
}

export function flapEasesOut({ kb, standIn, leads }: { kb: number; standIn: number; leads: boolean }): boolean {
  'worklet';
  return leads && kb <= DOWN && standIn <= GONE;
}

export function flapEasesIn({ leads, inset }: { leads: boolean; inset: number }): boolean {
  'worklet';
  return leads || inset <= 0;
}

/** The z-order of the pill for new tasks: 1 above the action sheet, 0 below it, -1 to leave it as it is. */
export function dockAboveSheet({
  flapHolds,
  session,
  kb,
  standIn,
  flap,
}: {
  flapHolds: boolean;
  session: boolean;
  kb: number;
  standIn: number;
  flap: number;
}): number {
  'worklet';
  if (flapHolds) return 0;
  if (session) return 1;
  return kb <= DOWN && standIn <= GONE && flap <= GONE ? 0 : -1;
}

export interface Wash {
  session: boolean;
  flap: number;
  focus: number;
  ready: boolean;
  held?: number;
}

export function washProgressFor({ session, flap, focus, ready, held = 0 }: Wash): number {
  'worklet';
  if (!COLOUR_FOLLOWS_FLAP) return focus;
  return Math.min(flap, session ? (ready ? 1 : focus) : held);
}

/** The upper limit of the pill's colour strength, 0 to 1. After a session it stays put until the colour has faded. */
export function washCapFor({
  session,
  flapHolds,
  flap,
  ready,
  focus,
  held = 0,
}: Wash & { flapHolds: boolean }): number {
  'worklet';
  if (session) return ready ? 1 : focus;
  return flapHolds || flap <= GONE ? 0 : held;
}
