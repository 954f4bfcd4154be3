import { expect, test } from 'vitest';
import { nodeDevice } from '../../tests/nodeDevice';
import { provideDevice } from '../platform/device';
import { focusedInputs } from './focusedInputs';

test('a keyboard that knows only what it is told loses no field with the focus on it', () => {
  const told: string[] = [];
  const note = (what: string) => () => void told.push(what);
  const inputs = {
    register: note('register'),
    unregister: note('unregister'),
    focused: note('focused'),
    blurred: note('blurred'),
  };
  provideDevice(nodeDevice({ keyboard: { inputs } as never }));

  focusedInputs.register(null);
  focusedInputs.register({});
  focusedInputs.focused({});
  focusedInputs.unregister({});
  expect(told).toEqual(['register', 'focused', 'blurred', 'unregister']);
});
