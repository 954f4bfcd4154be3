import { PILL_DOCK, PILL_FLAP } from './pillDress';

// What the field probe, a debugging aid, records of a keyboard's moves. Each function returns a new record, to go into
// an animated value.

const MAX_SAMPLES = 90;
const ARRIVED_PT = 0.5;

type Sample = [after: number, height: number, live: number];

export interface KeyboardRecord {
  target: number;
  /** Whether the keyboard serves one of the composer's fields. */
  mine: boolean;
  pill: string | null;
  announced: number;
  from: number;
  /** Always null. The field is meant for the clock of a keyboard animation, and the app has no such clock. */
  fromClock: null;
  startedAt: number;
  moves: number;
  first: { height: number; after: number } | null;
  maxStep: number;
  last: number;
  arrivedAfter: number | null;
  endedAfter: number | null;
  samples: Sample[];
  end?: number;
}

export interface DragRecord {
  startedAt: number;
  events: number;
  first: number;
  lowest: number;
  last: number;
}

const oneDecimal = (value: number) => {
  'worklet';
  return Math.round(value * 10) / 10;
};

interface Start {
  target: number;
  height: number;
  live: number;
  now: number;
  dockTag: number;
  flapTag: number;
}

export function keyboardStarted({ target, height, live, now, dockTag, flapTag }: Start): KeyboardRecord {
  'worklet';
  const place = target === flapTag ? PILL_FLAP : target === dockTag ? PILL_DOCK : null;
  const pill = target > 0 ? place : null;
  return {
    target,
    mine: !!pill,
    pill,
    announced: height,
    from: live,
    fromClock: null,
    startedAt: now,
    moves: 0,
    first: null,
    maxStep: 0,
    last: live,
    arrivedAfter: null,
    endedAfter: null,
    samples: [],
  };
}

export function keyboardMoved(record: KeyboardRecord, height: number, live: number, now: number): KeyboardRecord {
  'worklet';
  const after = now - record.startedAt;
  const { samples, announced, last, maxStep } = record;
  const arrives = Math.abs(height - announced) <= ARRIVED_PT;
  return {
    ...record,
    moves: record.moves + 1,
    first: record.first ?? { height, after },
    maxStep: Math.max(maxStep, Math.abs(height - last)),
    last: height,
    arrivedAfter: record.arrivedAfter ?? (arrives ? after : null),
    samples: samples.length < MAX_SAMPLES ? [...samples, [after, oneDecimal(height), oneDecimal(live)]] : samples,
  };
}

export function keyboardDragged(record: DragRecord | null, height: number, now: number): DragRecord {
  'worklet';
  if (!record) return { startedAt: now, events: 1, first: height, lowest: height, last: height };
  return { ...record, events: record.events + 1, lowest: Math.min(record.lowest, height), last: height };
}

export function dragReleased(record: DragRecord, live: number, releasedTo: number, now: number) {
  'worklet';
  return { ...record, lasted: now - record.startedAt, liveAtRelease: live, releasedTo, clock: null };
}
