import { device } from '../platform/device';
import type { Subscription } from '../platform/subscription';

type Run = () => void;

// A touched row shows the result at once (optimistic update). The rest of the screen renders the change in later
// frames, so that no frame has to render the whole screen.

/** The order of rendering: first the day's page, then its list, usually the most work, and last the parts around it. */
const TURNS = { page: 0, list: 1, around: 2 };

/** The renders still to be run, in their order. */
const due: Array<{ turn: number; run: Run }> = [];
let answering = false;
/** The subscription that runs all waiting renders at once when the app leaves the screen. Null while none wait. */
let leaving: Subscription | null = null;

/** Runs a function after the next frame has begun, since the current one already takes long. */
const afterFrame = (run: Run) => requestAnimationFrame(() => requestAnimationFrame(() => setTimeout(run)));

/** Runs the waiting renders of the first turn together. Only the parts around the page get a frame each. */
function takeTurn(): void {
  const turn = due[0]?.turn;
  try {
    // If a render throws, the ones after it still run, in the next frame.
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

/** Runs a render in a later frame, or at once if the app is inactive or becomes inactive before that frame. */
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

/** Whether the list has yet to render what a touch has changed. */
export const isListDue = () => due.some(({ turn }) => turn === TURNS.list);

/** Runs the handler of a touch on a row. The page renders the store's changes in a later frame. */
export function answerTouch(run: Run): void {
  answering = true;
  try {
    run();
  } finally {
    answering = false;
  }
}

/** Whether `answerTouch` is running at this moment. */
export const isAnswering = () => answering;
