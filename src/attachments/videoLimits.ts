// The limits of a recorded video, and its file name.

export const VIDEO_MIME = 'video/mp4';
export const VIDEO_EXTENSION = 'mp4';
/** 48 MiB: under the limit for attachments, with room for what the recorder writes at the end. */
const VIDEO_CAP_BYTES = 50_331_648;
const VIDEO_AUDIO_BPS = 128_000;
/** Share of the bit rate that is kept in reserve, since a recorder may exceed the rate that it was given. */
const VIDEO_HEADROOM = 0.1;

export type VideoQuality = 'standard' | 'hd';

const VIDEO_QUALITIES: Record<VideoQuality, { width: number; height: number; seconds: number }> = {
  standard: { width: 720, height: 1280, seconds: 120 },
  hd: { width: 1080, height: 1920, seconds: 60 },
};

export interface VideoLimits {
  quality: VideoQuality;
  resolution: { width: number; height: number };
  /** Bits per second. */
  bitRate: number;
  /** Seconds. */
  maxDuration: number;
  /** Bytes. */
  maxFileSize: number;
}

/** The bit rate, in bits per second, at which the longest possible recording still fits into `capBytes`. */
function videoBitRateFor(of: { capBytes: number; seconds: number; audioBps: number; headroom: number }): number {
  return Math.floor(((of.capBytes * 8) / of.seconds - of.audioBps) * (1 - of.headroom));
}

export function videoLimitsFor(quality: unknown): VideoLimits {
  const known: VideoQuality = quality === 'hd' ? 'hd' : 'standard';
  const { width, height, seconds } = VIDEO_QUALITIES[known];
  return {
    quality: known,
    resolution: { width, height },
    bitRate: videoBitRateFor({
      capBytes: VIDEO_CAP_BYTES,
      seconds,
      audioBps: VIDEO_AUDIO_BPS,
      headroom: VIDEO_HEADROOM,
    }),
    maxDuration: seconds,
    maxFileSize: VIDEO_CAP_BYTES,
  };
}

const amountOf = (value: unknown) => (typeof value === 'number' && Number.isFinite(value) ? Math.max(0, value) : 0);

/** How much of its limit a running recording has used, 0 to 1. `leadMs` looks ahead to the next reading. */
export function takeProgress(
  { seconds, bytes, leadMs = 0 }: { seconds?: unknown; bytes?: unknown; leadMs?: number },
  { maxDuration, maxFileSize }: Pick<VideoLimits, 'maxDuration' | 'maxFileSize'>,
): number {
  const byTime = maxDuration > 0 ? (amountOf(seconds) + leadMs / 1000) / maxDuration : 0;
  const bySize = maxFileSize > 0 ? amountOf(bytes) / maxFileSize : 0;
  return Math.min(1, Math.max(0, byTime, bySize));
}

/** Which limit ended a recording; null when the user stopped it. */
export function takeStopReason(reason: unknown): 'length' | 'size' | null {
  if (reason === 'max-duration-reached') return 'length';
  return reason === 'max-file-size-reached' ? 'size' : null;
}

export function takeTimerText(seconds: unknown): string {
  const whole = Math.floor(amountOf(seconds));
  return `${Math.floor(whole / 60)}:${String(whole % 60).padStart(2, '0')}`;
}

/** A name such as "Video 2024-03-05 14.05.09.mp4", from the local time at which the recording began, or from now. */
export function videoFileName(date?: Date | null): string {
  const time = date && !Number.isNaN(date.getTime()) ? date : new Date();
  const two = (n: number) => String(n).padStart(2, '0');
  const day = [time.getFullYear(), two(time.getMonth() + 1), two(time.getDate())].join('-');
  const clock = [time.getHours(), time.getMinutes(), time.getSeconds()].map(two).join('.');
  return `Video ${day} ${clock}.${VIDEO_EXTENSION}`;
}
