// Where the list pills stand during a composer session: on the composer, which stands on the keyboard or on the sheet
// in its place. `base` is the current height of that keyboard or sheet, `ref` the height that it is moving to.

/** Duration of the pills' moves that do not follow a keyboard. */
export const PILLS_EXIT_MS = 250;

/** `selectorMode` at or below this counts as faded out. */
const PICKER_GONE = 0.001;

interface SeatRoom {
  screenHeight: number;
  base: number;
  composerHeight: number;
  filtersHeight: number;
}

export function pillsSeatFor({ screenHeight, base, composerHeight, filtersHeight }: SeatRoom): number {
  'worklet';
  return screenHeight - base - composerHeight - filtersHeight;
}

/** How far the keyboard has risen out of the bottom inset, 0 to 1. */
export function pillsLiftProgress({ base, ref, inset }: { base: number; ref: number; inset: number }): number {
  'worklet';
  const travel = ref - inset;
  const lift = base - inset;
  if (!(travel > 0) || !(lift > 0)) return 0;
  return lift >= travel ? 1 : lift / travel;
}

export function pillsPositionFor({ inline, seat, progress }: { inline: number; seat: number; progress: number }) {
  'worklet';
  return inline + (seat - inline) * progress;
}

/** The `ref` that lets the pills sink from where they are in step with a falling keyboard; 0 without a keyboard. */
export function pillsExitRef({ base, inset, progress }: { base: number; inset: number; progress: number }): number {
  'worklet';
  return progress > 0 && base > inset ? inset + (base - inset) / progress : 0;
}

/** Whether the highlighted pick may change. After a session it stays until the picker has faded out. */
export function barPickFollows({ live, mode }: { live: boolean; mode: number }): boolean {
  'worklet';
  return live || mode <= PICKER_GONE;
}
