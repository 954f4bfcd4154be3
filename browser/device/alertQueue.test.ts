import { expect, test, vi } from 'vitest';
import type { AlertButton } from '../../src/platform/system';
import { queueAlerts } from './alertQueue';

function openQueue() {
  const shown: string[] = [];
  let answer: (button: AlertButton | null) => void = () => {};
  const alerts = queueAlerts(({ title }, answerIt) => {
    shown.push(title);
    answer = answerIt;
  });
  return { alerts, shown, answer: (button: AlertButton | null = null) => answer(button) };
}

test('dialogs wait for their turn, also one asked for by a button', () => {
  const { alerts, shown, answer } = openQueue();
  alerts.show({ title: 'first' });
  alerts.show({ title: 'second' });
  expect(shown).toEqual(['first']);

  answer({ text: 'OK', onPress: () => alerts.show({ title: 'third' }) });
  expect(shown).toEqual(['first', 'second']);
  answer();
  answer();
  expect(shown).toEqual(['first', 'second', 'third']);
});

test('a button that fails does not hold the next dialog back', () => {
  const { alerts, shown, answer } = openQueue();
  alerts.show({ title: 'first' });
  alerts.show({ title: 'second' });
  const onPress = () => {
    throw new Error('refused');
  };
  expect(() => answer({ text: 'OK', onPress })).toThrow('refused');
  expect(shown).toEqual(['first', 'second']);
});

test('a dialog is answered once', () => {
  const onPress = vi.fn();
  const answers: Array<(button: AlertButton | null) => void> = [];
  const alerts = queueAlerts((_dialog, answer) => answers.push(answer));
  alerts.show({ title: 'first' });
  alerts.show({ title: 'second' });
  answers[0]({ text: 'OK', onPress });
  answers[0]({ text: 'OK', onPress });
  expect(onPress).toHaveBeenCalledOnce();
  expect(answers).toHaveLength(2);
});
