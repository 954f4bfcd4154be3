// A draft or a row's edit begins when the keyboard begins to rise, so that screens and keyboard move together. Until
// then, or until a time limit has passed, the draft or edit waits here. Only one can wait at a time.

/** The draft or edit has begun because the keyboard was announced for its field. */
export const EDIT_BEGUN_BY_KEYBOARD = 'keyboard';
/** The draft or edit has begun without a keyboard, since none came in time. */
export const EDIT_BEGUN_BY_WAIT = 'wait';
/** How long an edit waits for its field to take the focus and for the keyboard to announce itself. */
export const EDIT_FOCUS_WAIT_MS = 700;
/** How much longer a draft or edit waits for the keyboard once its field has the focus. */
export const EDIT_KEYBOARD_GRACE_MS = 150;

export type StartCause = typeof EDIT_BEGUN_BY_KEYBOARD | typeof EDIT_BEGUN_BY_WAIT;
/** Begins the draft or edit that waited. Called without a cause when a newer one takes its place. */
type Start = (cause?: StartCause) => void;
/** Calls `run` after `ms` milliseconds. Returns the function that cancels this. */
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

/** Begins the waiting draft or edit. `take` has to run first, since `start` may already make another one wait. */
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

/** Begins the waiting draft or edit. True when there was one. */
export function commitEditStart(cause: StartCause): boolean {
  return run(cause);
}

/** Cancels a waiting draft, which then does not begin. True when there was one. */
export function dropDraftStart(): boolean {
  return pending?.kind === 'draft' && !!take();
}

/** Gives the waiting draft or edit a new time limit of `wait` milliseconds. False when none waits. */
export function hurryEditStart(wait: number): boolean {
  if (!pending) return false;
  pending.cancelWait();
  pending.cancelWait = pending.schedule(() => run(EDIT_BEGUN_BY_WAIT), wait);
  return true;
}

/** @offered Whether a draft or edit waits to begin. */
export function editStartPending(): boolean {
  return !!pending;
}

/** Whether a row's edit waits to begin. False for a draft. */
export function rowEditPending(): boolean {
  return pending?.kind === 'edit';
}
