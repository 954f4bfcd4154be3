import { clamp01 } from '../lib/rubberBand';
/**
 * The progress bar always moves towards the position that a playing video will reach this much later. So it never halts
 * between two progress events.
 */
export const PROGRESS_LEAD_MS = 250;
/** Throttles the seeks while a finger moves along the bar. */
export const SCRUB_SEEK_MS = 120;
export const SCRUB_STEP_MS = 5000;

export interface VideoTimes {
  positionMs: number;
  /** 0 while unknown. */
  durationMs: number;
}

const UNKNOWN: VideoTimes = { positionMs: 0, durationMs: 0 };

/** The playback position of each video. A store of its own, so that progress re-renders only the bar, not the pages. */
export function createVideoProgress() {
  const entries = new Map<string, VideoTimes>();
  const listeners = new Set<() => void>();
  const get = (id: string) => entries.get(id) ?? UNKNOWN;
  return {
    get,
    set(id: string, { positionMs, durationMs }: Partial<VideoTimes>) {
      const old = get(id);
      const next = { positionMs: positionMs ?? old.positionMs, durationMs: durationMs || old.durationMs };
      if (next.positionMs === old.positionMs && next.durationMs === old.durationMs) return;
      entries.set(id, next);
      for (const listener of listeners) listener();
    },
    subscribe(listener: () => void) {
      listeners.add(listener);
      return () => void listeners.delete(listener);
    },
  };
}
export type VideoProgress = ReturnType<typeof createVideoProgress>;

export const videoFraction = (positionMs: number, durationMs: number) =>
  durationMs > 0 ? clamp01(positionMs / durationMs) : 0;
export const leadFraction = (positionMs: number, durationMs: number) =>
  videoFraction(positionMs + PROGRESS_LEAD_MS, durationMs);
export const scrubTargetMs = (fraction: number, durationMs: number) =>
  durationMs > 0 ? Math.round(clamp01(fraction) * durationMs) : 0;

export function steppedMs(positionMs: number | null | undefined, stepMs: number, durationMs: number): number {
  const wanted = Math.max(0, (positionMs ?? 0) + stepMs);
  return durationMs > 0 ? Math.min(wanted, durationMs) : wanted;
}

/** Whether to load the video again with a new URL: only when the old URL has expired, and only once. */
export const retriesWithFreshUrl = (code: string, { canReload, retried }: { canReload: boolean; retried: boolean }) =>
  code === 'expired' && canReload && !retried;
