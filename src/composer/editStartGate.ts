// A draft or a row's edit begins when the keyboard begins to rise, so that the screens change together with it. One
// start at most waits here for that moment, or for the time after which the keyboard will not come.

/** The keyboard announced itself for the field. */
export const EDIT_BEGUN_BY_KEYBOARD = 'keyboard';
/** The keyboard did not come in time. */
export const EDIT_BEGUN_BY_WAIT = 'wait';
/** Until an edit's field has the focus and its keyboard announces itself. */
export const EDIT_FOCUS_WAIT_MS = 700;
/** What is left to a start once its field has the focus. */
export const EDIT_KEYBOARD_GRACE_MS = 150;

export type StartCause = typeof EDIT_BEGUN_BY_KEYBOARD | typeof EDIT_BEGUN_BY_WAIT;
/** Called without a cause when a newer start took its place. */
type Start = (cause?: StartCause) => void;
/** Gives back what cancels the run. */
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

/** The gate is empty before the start runs, which may arm the next one. */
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

/** Leaves a pending edit alone; true when a draft's start ran. */
export function commitDraftStart(): boolean {
  return pending?.kind === 'draft' && run(EDIT_BEGUN_BY_KEYBOARD);
}

/** Runs whatever waits; true when something did. */
export function commitEditStart(cause: StartCause): boolean {
  return run(cause);
}

/** Forgets a draft's start without running it. */
export function dropDraftStart(): boolean {
  return pending?.kind === 'draft' && !!take();
}

/** Waits anew, for as long as given; false when nothing waits. */
export function hurryEditStart(wait: number): boolean {
  if (!pending) return false;
  pending.cancelWait();
  pending.cancelWait = pending.schedule(() => run(EDIT_BEGUN_BY_WAIT), wait);
  return true;
}

/** @offered Whether anything waits here. */
export function editStartPending(): boolean {
  return !!pending;
}

/** Whether a row's edit, rather than a draft, is about to begin. */
export function rowEditPending(): boolean {
  return pending?.kind === 'edit';
}
