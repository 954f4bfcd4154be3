// A draft or a row's edit begins when the keyboard begins to rise, so that the screens change together with it. At most
// one start waits here, until that moment or until a time limit has passed.

/** The keyboard announced itself for the field. */
export const EDIT_BEGUN_BY_KEYBOARD = 'keyboard';
/** The keyboard did not come in time. */
export const EDIT_BEGUN_BY_WAIT = 'wait';
/** How long an edit waits for its field to take the focus and for the keyboard to announce itself. */
export const EDIT_FOCUS_WAIT_MS = 700;
/** How much longer a start waits for the keyboard once its field has the focus. */
export const EDIT_KEYBOARD_GRACE_MS = 150;

export type StartCause = typeof EDIT_BEGUN_BY_KEYBOARD | typeof EDIT_BEGUN_BY_WAIT;
/** Called without a cause when a newer start took its place. */
type Start = (cause?: StartCause) => void;
/** Returns the function that cancels the run. */
type Schedule = (run: () => void, ms: number) => () => void;

interface Options {
  wait?: number;
  schedule?: Schedule;
}

interface Pending {
  kind: 'draft' | 'edit';
  start: Start;
  schedule: Schedule;
  cancelWait(): void;
}

let pending: Pending | null = null;

const onTimer: Schedule = (run, ms) => {
  const timer = setTimeout(run, ms);
  return () => clearTimeout(timer);
};

function take(): Start | null {
  const taken = pending;
  pending = null;
  taken?.cancelWait();
  return taken?.start ?? null;
}

/** Empties the gate first, because the start may arm the next one. */
function run(cause?: StartCause): boolean {
  const start = take();
  start?.(cause);
  return !!start;
}

function arm(kind: Pending['kind'], start: Start, wait: number, schedule: Schedule): void {
  run();
  pending = { kind, start, schedule, cancelWait: schedule(() => run(EDIT_BEGUN_BY_WAIT), wait) };
}

export function armDraftStart(start: Start, { wait = EDIT_KEYBOARD_GRACE_MS, schedule = onTimer }: Options = {}): void {
  arm('draft', start, wait, schedule);
}

export function armEditStart(start: Start, { wait = 0, schedule = onTimer }: Options = {}): void {
  arm('edit', start, wait, schedule);
}

/** Begins a waiting draft, but not a waiting edit. True when a draft began. */
export function commitDraftStart(): boolean {
  return pending?.kind === 'draft' && run(EDIT_BEGUN_BY_KEYBOARD);
}

/** Runs the waiting start, be it an edit's or a draft's. True when there was one. */
export function commitEditStart(cause: StartCause): boolean {
  return run(cause);
}

/** Forgets a draft's start without running it. */
export function dropDraftStart(): boolean {
  return pending?.kind === 'draft' && !!take();
}

/** Gives the waiting start a new time limit of `wait` milliseconds. False when none waits. */
export function hurryEditStart(wait: number): boolean {
  if (!pending) return false;
  pending.cancelWait();
  pending.cancelWait = pending.schedule(() => run(EDIT_BEGUN_BY_WAIT), wait);
  return true;
}

/** @offered Whether a start waits, be it an edit's or a draft's. */
export function editStartPending(): boolean {
  return !!pending;
}

/** Whether a row's edit, rather than a draft, is about to begin. */
export function rowEditPending(): boolean {
  return pending?.kind === 'edit';
}
