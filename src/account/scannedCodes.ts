import type { ScannedCode } from '../platform/camera';
import { parseTolvoLink } from './linkCodes';

const textOf = ({ rawValue, displayValue }: ScannedCode) => rawValue || displayValue || '';

export interface Scan {
  linkCode: string | null;
  /** What the first code says when none is a link of ours; empty when there is nothing to say. */
  foreign: string;
}

/** Of several codes in sight, the first link of ours counts. */
export function readScan(codes: readonly ScannedCode[]): Scan {
  const linkCode = codes.map((code) => parseTolvoLink(textOf(code))).find(Boolean) ?? null;
  return { linkCode, foreign: linkCode || !codes.length ? '' : textOf(codes[0]) };
}
