const UNITS = ['B', 'KB', 'MB', 'GB', 'TB'];

export function sizeText(bytes: number | null | undefined): string {
  if (!bytes || bytes < 0) return '0 B';
  const exponent = Math.min(UNITS.length - 1, Math.floor(Math.log(bytes) / Math.log(1024)));
  const value = bytes / 1024 ** exponent;
  return `${value.toFixed(exponent < 2 || value >= 100 ? 0 : 1)} ${UNITS[exponent]}`;
}
