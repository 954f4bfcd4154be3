import { expect, test } from 'vitest';
import { readScan } from './scannedCodes';

const LINK = 'tolvo://device-link?code=AB12-CD34';

test.each([
  { sight: 'a link beside another code', codes: [{ rawValue: 'https://a.b' }, { rawValue: LINK }], code: 'AB12-CD34' },
  { sight: 'a link that is only displayed', codes: [{ rawValue: '', displayValue: LINK }], code: 'AB12-CD34' },
  { sight: 'another code', codes: [{ rawValue: 'https://a.b' }], code: null, foreign: 'https://a.b' },
  { sight: 'a code without a text', codes: [{}], code: null },
  { sight: 'nothing', codes: [], code: null },
])('$sight', ({ codes, code, foreign = '' }) => {
  expect(readScan(codes)).toEqual({ linkCode: code, foreign });
});
