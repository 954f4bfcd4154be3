/** The durable store behind the diagnostics client. Every call is synchronous; every caller guards against a throw. */
export interface NativeTelemetry {
  /** The new session's id; empty text means that there is none and the client stays off. */
  startSession(coldStartMs: number, appVersion: string, osVersion: string, deviceModel: string): string;
  setEnabled(on: boolean): void;
  /** JSON [{type, name, timestamp, payload (JSON text), priority}], appended in order. */
  enqueueBatch(json: string): void;
  enqueue(type: string, name: string, timestamp: string, payloadJson: string, priority: number): void;
  /** Durable before it returns: the process is about to end. */
  writeCrash(name: string, timestamp: string, payloadJson: string): void;
  incrementCounter(name: string, by: number, localDay: string): void;
  /** JSON [{name, value, dateString}] of earlier days; what is returned is removed. */
  drainCounters(todayLocalDay: string): string;
  /** JSON of all days; removes nothing. */
  readCounters(): string;
  /** JSON of at most `max` records, each with its `id`. They stay until `markUploaded` is called. */
  drain(max: number): string;
  /** Removes records, given their ids joined by commas. */
  markUploaded(ids: string): void;
  bumpAttempts(ids: string): void;
  /** A token for a window of background work; 0 when none was granted. */
  beginBackgroundFlush(): number;
  endBackgroundFlush(token: number): void;
  /** Moves stored crash reports into the queue first, then returns them as JSON. */
  drainCrashes(): string;
  drainBlobs(): unknown;
  purge(): void;
  startMemorySnapshotter(): void;
  startAnrWatchdog(): void;
}
