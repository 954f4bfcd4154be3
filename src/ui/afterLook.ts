import { device } from '../platform/device';
import type { Subscription } from '../platform/utils';

type Run = () => void;

const answers: Run[] = [];
/** What the answer before has changed on the page. */
const drawings: Run[] = [];
/** What it has changed in the list. */
const listDrawings: Run[] = [];
const surroundings: Run[] = [];
let isAnswering = false;
/** There while a frame is awaited. */
let leaving: Subscription | null = null;

/** The frame that shows a change is a long one. What follows lets the next frame begin. */
const afterFrame = (run: Run) => requestAnimationFrame(() => requestAnimationFrame(() => setTimeout(run)));

function answer(run: Run): void {
  isAnswering = true;
  try {
    run();
  } finally {
    isAnswering = false;
  }
}

/** In one step, so that it becomes one drawing. What comes after one that fails is still there for the next frame. */
const runAll = (line: Run[]) => {
  while (line.length) line.shift()!();
};

const isWaiting = () => drawings.length || listDrawings.length || answers.length || surroundings.length;

function runNext(): void {
  try {
    if (drawings.length) runAll(drawings);
    else if (listDrawings.length) runAll(listDrawings);
    else if (answers.length) answer(answers.shift()!);
    else surroundings.shift()?.();
  } finally {
    if (isWaiting()) afterFrame(runNext);
    else {
      leaving?.remove();
      leaving = null;
    }
  }
}

function finish(): void {
  finishAnswers();
  runAll(surroundings);
}

/** False when nobody looks: then it is for the caller to do it at once. */
function canWait(): boolean {
  const { lifecycle } = device();
  if (lifecycle.current() !== 'active') return false;
  if (!leaving) {
    leaving = lifecycle.onChange((state) => {
      if (state !== 'active') finish();
    });
    afterFrame(runNext);
  }
  return true;
}

/** Before whatever must find the page as the touches so far have left it. */
export function finishAnswers(): void {
  const draw = () => {
    runAll(drawings);
    runAll(listDrawings);
  };
  draw();
  while (answers.length) {
    answer(answers.shift()!);
    draw();
  }
}

/**
 * For what a page does about a touch that the list has answered already: it follows the frame in which the row shows it, so
 * that neither makes the other late. Each finds the page as the one before has left it. Before the app leaves the screen
 * all is done.
 */
export function afterLook(run: Run): void {
  if (canWait()) answers.push(run);
  else answer(run);
}

/** Whether an answer is being given at this moment. The page draws what it changes in the next frame. */
export function answersNow(): boolean {
  return isAnswering;
}

/** For what the page draws because of an answer: all of it together, before the next answer. */
export function drawAfterAnswer(run: Run): void {
  if (canWait()) drawings.push(run);
  else run();
}

/**
 * For what the list of the page draws because of an answer, as a rule much: it follows in a frame of its own, and keeps what
 * it shows until then.
 */
export function drawListAfterAnswer(run: Run): void {
  if (isListDue() || canWait()) listDrawings.push(run);
  else run();
}

/** Whether the list is still to draw what an answer has changed. */
export function isListDue(): boolean {
  return listDrawings.length > 0;
}

/** For what stands around the page in view: each part has a frame of its own, once no answer waits. */
export function afterAnswers(run: Run): void {
  if (canWait()) surroundings.push(run);
  else run();
}
