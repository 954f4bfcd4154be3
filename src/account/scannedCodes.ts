import type { ScannedCode } from '../platform/camera';
import { parseTolvoLink } from './linkCodes';

const textOf = ({ rawValue, displayValue }: ScannedCode) => rawValue || displayValue || '';

export interface Scan {
  linkCode: string | null;
  /** The text of the first code if the camera sees codes, but no Tolvo link. Otherwise empty. */
  foreign: string;
}

/** When the camera sees several codes, the first Tolvo link counts. */
export function readScan(codes: readonly ScannedCode[]): Scan {
  const linkCode = codes.map((code) => parseTolvoLink(textOf(code))).find(Boolean) ?? null;
  return { linkCode, foreign: linkCode || !codes.length ? '' : textOf(codes[0]) };
}
