import type { RefObject } from 'react';
import { makeMutable } from 'react-native-reanimated';
import type { KeyboardDragCommands } from '../platform/keyboard';
import {
  keyboardHeightSV,
  keyboardInteractiveSV,
  keyboardSettledHeightSV,
  liveKeyboardHeightSV,
} from '../ui/uiSharedValues';

export interface KeyboardCatch {
  lineY: number;
  /** A touch that begins below this y does not pull the keyboard down. */
  landingLimit: number;
  landingY: number;
  activationY: number;
}

/** The view that moves the keyboard, in an animated value so that the UI thread can reach it. */
const dragNodeSV = makeMutable<{ ref: RefObject<KeyboardDragCommands | null> } | null>(null);
const holdingSV = makeMutable(0);
const catchYSV = makeMutable(0);
const catchFromSV = makeMutable(0);

/** False while the keyboard moves by itself, since a finger cannot pull it down then. */
function keyboardDragCanTake({ settled, interactive }: { settled: number; interactive: number }): boolean {
  'worklet';
  return settled >= 0 || interactive === 1;
}

function keyboardDragCatch(
  catching: KeyboardCatch & { rest: number; live: number },
): { catchY: number; from: number } | null {
  'worklet';
  const { lineY, landingLimit, landingY, activationY, rest, live } = catching;
  if (landingY > landingLimit) return null;
  return { catchY: Math.max(lineY, activationY), from: Math.max(0, rest - live) };
}

function keyboardDragPulled({ fingerY, catchY, from }: { fingerY: number; catchY: number; from: number }): number {
  'worklet';
  return from + Math.max(0, fingerY - catchY);
}

export function holdKeyboardDragNode(ref: RefObject<KeyboardDragCommands | null>): () => void {
  dragNodeSV.set({ ref });
  return () => dragNodeSV.set(null);
}

const node = () => {
  'worklet';
  return dragNodeSV.get()?.ref.current;
};

export function beginKeyboardDrag(catching: KeyboardCatch): void {
  'worklet';
  holdingSV.set(0);
  const settled = keyboardSettledHeightSV.get();
  if (!node() || !keyboardDragCanTake({ settled, interactive: keyboardInteractiveSV.get() })) return;
  const caught = keyboardDragCatch({
    ...catching,
    rest: keyboardHeightSV.get(),
    live: liveKeyboardHeightSV.get(),
  });
  if (!caught) return;
  catchYSV.set(caught.catchY);
  catchFromSV.set(caught.from);
  holdingSV.set(1);
  node()?.begin();
}

export function followKeyboardDrag(fingerY: number): void {
  'worklet';
  if (holdingSV.get() !== 1) return;
  node()?.moveTo(keyboardDragPulled({ fingerY, catchY: catchYSV.get(), from: catchFromSV.get() }));
}

export function releaseKeyboardDrag(commit: boolean, velocity?: number): void {
  'worklet';
  if (holdingSV.get() === 0) return;
  holdingSV.set(0);
  node()?.release(!!commit, Number.isFinite(velocity) ? velocity! : 0);
}
