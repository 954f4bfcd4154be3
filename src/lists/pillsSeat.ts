// The place of the list pills while an item is being written or edited: on top of the composer, which is above the
// keyboard or a sheet that replaces it. `base` is the present height of that keyboard or sheet, `ref` its full height.

/** Duration of the pills' moves that do not follow a keyboard. */
export const PILLS_EXIT_MS = 250;

/** While `selectorMode` is at or below this, the list picker counts as faded out. */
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

/** How far the keyboard has risen above the inset at the screen's bottom, 0 to 1. */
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

/**
 * The `ref` for `pillsLiftProgress` while the keyboard closes. With it, the pills sink from their present place in step
 * with the keyboard. Returns 0 if the keyboard or the pills are already down.
 */
export function pillsExitRef({ base, inset, progress }: { base: number; inset: number; progress: number }): number {
  'worklet';
  return progress > 0 && base > inset ? inset + (base - inset) / progress : 0;
}

/**
 * Whether the highlight may move to another list. When the composer or an edit has closed, the picked list stays
 * highlighted until the picker has faded out.
 */
export function barPickFollows({ live, mode }: { live: boolean; mode: number }): boolean {
  'worklet';
  return live || mode <= PICKER_GONE;
}
