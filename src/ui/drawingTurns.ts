import { device } from '../platform/device';
import type { Subscription } from '../platform/utils';

type Run = () => void;

// A touch on a row changes the store at once, and the row shows it by itself. What else is to be drawn because of it follows,
// so that no frame has to draw the whole screen.

/** The page comes first, then what its list draws anew, as a rule much, and last each part that stands around the page. */
const TURNS = { page: 0, list: 1, around: 2 };

/** In the order in which it is drawn. */
const due: Array<{ turn: number; run: Run }> = [];
let answering = false;
/** There while a frame is awaited. */
let leaving: Subscription | null = null;

/** The frame that shows a change is a long one. What follows lets the next frame begin. */
const afterFrame = (run: Run) => requestAnimationFrame(() => requestAnimationFrame(() => setTimeout(run)));

/** What has the same turn becomes one drawing, but for the parts around: each of them has a frame of its own. */
function takeTurn(): void {
  const turn = due[0]?.turn;
  try {
    // What comes after one that fails is still there for the next frame.
    do due.shift()?.run();
    while (due.length && turn !== TURNS.around && due[0].turn === turn);
  } finally {
    if (due.length) afterFrame(takeTurn);
    else {
      leaving?.remove();
      leaving = null;
    }
  }
}

/** Draws in a later frame; at once when nobody looks, and all that is due before the app leaves the screen. */
export function drawLater(name: keyof typeof TURNS, run: Run): void {
  const { lifecycle } = device();
  if (!due.length && lifecycle.current() !== 'active') {
    run();
    return;
  }
  const turn = TURNS[name];
  const next = due.findIndex((other) => other.turn > turn);
  due.splice(next < 0 ? due.length : next, 0, { turn, run });
  if (leaving) return;
  leaving = lifecycle.onChange((state) => {
    if (state !== 'active') while (due.length) due.shift()!.run();
  });
  afterFrame(takeTurn);
}

/** Whether the list is still to draw what a touch has changed. */
export const isListDue = () => due.some(({ turn }) => turn === TURNS.list);

/** For what the user has done to a row. The page draws what it changes in the next frame. */
export function answerTouch(run: Run): void {
  answering = true;
  try {
    run();
  } finally {
    answering = false;
  }
}

/** Whether a touch is being answered at this moment. */
export const isAnswering = () => answering;
