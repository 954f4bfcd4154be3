/** The durable store behind the diagnostics client. Every call is synchronous, and callers must expect it to throw. */
export interface NativeTelemetry {
  /** Starts a diagnostics session and returns its id. Empty text means that there is none, and the client stays off. */
  startSession(coldStartMs: number, appVersion: string, osVersion: string, deviceModel: string): string;
  setEnabled(on: boolean): void;
  /** Appends records to the upload queue: JSON [{type, name, timestamp, payload (JSON text), priority}]. */
  enqueueBatch(json: string): void;
  enqueue(type: string, name: string, timestamp: string, payloadJson: string, priority: number): void;
  /** The crash is stored before this returns, as the process is about to end. */
  writeCrash(name: string, timestamp: string, payloadJson: string): void;
  incrementCounter(name: string, by: number, localDay: string): void;
  /** Returns the counters of earlier days as JSON [{name, value, dateString}], and removes them. */
  drainCounters(todayLocalDay: string): string;
  /** Returns the counters of all days as JSON, and removes none. */
  readCounters(): string;
  /** Returns the queue's first `max` records as JSON, each with its `id`. They stay until `markUploaded` is called. */
  drain(max: number): string;
  /** Removes records, given their ids joined by commas. */
  markUploaded(ids: string): void;
  bumpAttempts(ids: string): void;
  /** Asks the system for time to upload in the background. Returns a token for `endBackgroundFlush`, 0 if refused. */
  beginBackgroundFlush(): number;
  endBackgroundFlush(token: number): void;
  /** Moves stored crash reports into the upload queue, and returns them as JSON. */
  drainCrashes(): string;
  drainBlobs(): unknown;
  purge(): void;
  startMemorySnapshotter(): void;
  startAnrWatchdog(): void;
}
