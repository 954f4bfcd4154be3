import { expect, test } from 'vitest';
import { avatarCut } from './avatarUpload';

test.each([
  [4000, 3000, { width: 683, height: 512, left: 86, top: 0, right: 598, bottom: 512 }],
  [3000, 4000, { width: 512, height: 683, left: 0, top: 86, right: 512, bottom: 598 }],
  [400, 300, { width: 400, height: 300, left: 50, top: 0, right: 350, bottom: 300 }],
  [1024, 1024, { width: 512, height: 512, left: 0, top: 0, right: 512, bottom: 512 }],
])('the avatar of a photo of %i × %i', (width, height, cut) => {
  expect(avatarCut({ width, height })).toEqual(cut);
});
