// Sizes and lengths of pictures and videos come from files and from other devices, so impossible values are dropped.

const IMAGE_DIMENSION_MAX = 32_767;
/** 6 hours. */
const DURATION_MS_MAX = 21_600_000;

export interface Dimensions {
  width: number;
  height: number;
}

const wholeWithin = (value: unknown, max: number) =>
  typeof value === 'number' && Number.isInteger(value) && value >= 1 && value <= max;

const isValidImageDimension = (n: unknown): n is number => wholeWithin(n, IMAGE_DIMENSION_MAX);
const isValidDurationMs = (n: unknown): n is number => wholeWithin(n, DURATION_MS_MAX);

const roundedField = (value: unknown, field: string) => {
  const found = (value as Record<string, unknown> | null | undefined)?.[field];
  return typeof found === 'number' ? Math.round(found) : null;
};

export function imageDimensionsOf(value: unknown): Dimensions | null {
  const width = roundedField(value, 'width');
  const height = roundedField(value, 'height');
  return isValidImageDimension(width) && isValidImageDimension(height) ? { width, height } : null;
}

export function durationMsOf(value: unknown): number | null {
  const durationMs = roundedField(value, 'durationMs');
  return isValidDurationMs(durationMs) ? durationMs : null;
}

const twoDigits = (n: number) => String(n).padStart(2, '0');

/** A video's length for display, such as "1:05", or null for an invalid value. */
export function videoLengthLabel(ms: unknown): string | null {
  if (typeof ms !== 'number' || !Number.isFinite(ms) || ms < 0) return null;
  const seconds = Math.floor(ms / 1000);
  const hours = Math.floor(seconds / 3600);
  const minutes = Math.floor((seconds % 3600) / 60);
  const clock = `${hours ? twoDigits(minutes) : minutes}:${twoDigits(seconds % 60)}`;
  return hours ? `${hours}:${clock}` : clock;
}
