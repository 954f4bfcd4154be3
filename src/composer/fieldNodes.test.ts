import { expect, test } from 'vitest';
import { composerCloses, fieldTakesFocus } from '../ui/sessionMotion';
import { blurComposerFieldOnUI, holdFieldNode } from './fieldNodes';
import { PILL_DOCK, PILL_FLAP } from './pillDress';

test('the field that holds the session is blurred, and none after it has gone', () => {
  const blurred: string[] = [];
  const nodeOf = (name: string) => ({ current: { blur: () => blurred.push(name) } as never });
  const letGo = [holdFieldNode(PILL_DOCK, nodeOf('dock')), holdFieldNode(PILL_FLAP, nodeOf('flap'))];
  blurComposerFieldOnUI();
  for (const field of [1, 2]) {
    fieldTakesFocus(field);
    blurComposerFieldOnUI();
  }
  for (const release of letGo) release();
  blurComposerFieldOnUI();
  composerCloses();
  expect(blurred).toEqual(['dock', 'flap']);
});
