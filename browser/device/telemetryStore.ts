import type { NativeTelemetry } from '../../src/platform/telemetry';
import { keysBelow, readJson, type TextStorage } from './textStorage';

const MAX_RECORDS = 2000;
/** Local storage holds some five million characters in all, and the app keeps other data there as well. */
const MAX_CHARACTERS = 2_000_000;
const PREFIX = 'tolvo.telemetry.';
const COUNTERS = `${PREFIX}counters`;

interface TelemetryRecord {
  type: string;
  name: string;
  timestamp: string;
  payload: string;
  priority: number;
  attempts?: number;
}

type StoredRecord = TelemetryRecord & { id: number };

/** The records that wait to be sent. Each has a key of its own, so that adding one rewrites no other. */
class RecordQueue {
  /** The length of each record's text by its id, oldest first. */
  private readonly lengths = new Map<number, number>();
  private characters = 0;
  private lastId = 0;

  constructor(
    private readonly storage: TextStorage,
    private readonly prefix: string,
  ) {
    const ids = keysBelow(storage, prefix).map((key) => Number(key.slice(prefix.length)));
    for (const id of ids.sort((a, b) => a - b)) this.note(id, storage.getItem(prefix + id)!);
    this.lastId = ids.at(-1) ?? 0;
  }

  add(record: TelemetryRecord): void {
    this.write({ ...record, id: ++this.lastId });
    while (this.lengths.size > MAX_RECORDS || this.characters > MAX_CHARACTERS) {
      this.remove(this.lengths.keys().next().value!);
    }
  }

  write(record: StoredRecord): void {
    const text = JSON.stringify(record);
    this.storage.setItem(this.prefix + record.id, text);
    this.note(record.id, text);
  }

  first(max = Number.POSITIVE_INFINITY): StoredRecord[] {
    return [...this.lengths.keys()].slice(0, max).flatMap((id) => this.read(id) ?? []);
  }

  read(id: number): StoredRecord | null {
    return readJson(this.storage, this.prefix + id);
  }

  remove(id: number): void {
    this.storage.removeItem(this.prefix + id);
    this.characters -= this.lengths.get(id) ?? 0;
    this.lengths.delete(id);
  }

  clear(): void {
    for (const id of [...this.lengths.keys()]) this.remove(id);
  }

  private note(id: number, text: string): void {
    this.characters += text.length - (this.lengths.get(id) ?? 0);
    this.lengths.set(id, text.length);
  }
}

type DayCounters = Record<string, Record<string, number>>;

const listCounters = (days: DayCounters) =>
  JSON.stringify(
    Object.entries(days).flatMap(([dateString, counters]) =>
      Object.entries(counters).map(([name, value]) => ({ name, value, dateString })),
    ),
  );

export function createTelemetryStore(storage: TextStorage): NativeTelemetry {
  const queue = new RecordQueue(storage, `${PREFIX}record.`);
  const crashes = new RecordQueue(storage, `${PREFIX}crash.`);

  const readDays = () => readJson<DayCounters>(storage, COUNTERS) ?? {};
  const writeDays = (days: DayCounters) => storage.setItem(COUNTERS, JSON.stringify(days));
  const eachId = (ids: string, run: (id: number) => void) => ids.split(',').map(Number).forEach(run);

  return {
    startSession: () => crypto.randomUUID(),
    // Nothing to do: only the app's telemetry client adds records, and it stops by itself when it is disabled.
    setEnabled: () => {},
    enqueueBatch: (json) => {
      for (const record of JSON.parse(json)) queue.add(record);
    },
    enqueue: (type, name, timestamp, payload, priority) => queue.add({ type, name, timestamp, payload, priority }),
    writeCrash: (name, timestamp, payload) => crashes.add({ type: 'crash', name, timestamp, payload, priority: 0 }),
    incrementCounter: (name, by, localDay) => {
      const days = readDays();
      const counters = (days[localDay] ??= {});
      counters[name] = (counters[name] ?? 0) + by;
      writeDays(days);
    },
    drainCounters: (todayLocalDay) => {
      const days = Object.entries(readDays());
      const isPast = ([day]: [string, unknown]) => day < todayLocalDay;
      writeDays(Object.fromEntries(days.filter((day) => !isPast(day))));
      return listCounters(Object.fromEntries(days.filter(isPast)));
    },
    readCounters: () => listCounters(readDays()),
    drain: (max) => JSON.stringify(queue.first(max)),
    markUploaded: (ids) => eachId(ids, (id) => queue.remove(id)),
    bumpAttempts: (ids) =>
      eachId(ids, (id) => {
        const record = queue.read(id);
        if (record) queue.write({ ...record, attempts: (record.attempts ?? 0) + 1 });
      }),
    // On phones the app has to ask for time to go on working in the background. A hidden page need not.
    beginBackgroundFlush: () => 0,
    endBackgroundFlush: () => {},
    drainCrashes: () => {
      const found = crashes.first();
      for (const { id, ...crash } of found) {
        queue.add(crash);
        crashes.remove(id);
      }
      return JSON.stringify(found);
    },
    drainBlobs: () => null,
    purge: () => {
      queue.clear();
      crashes.clear();
      storage.removeItem(COUNTERS);
    },
    // The page has no memory figures to watch, and the browser itself reports a page that hangs.
    startMemorySnapshotter: () => {},
    startAnrWatchdog: () => {},
  };
}
