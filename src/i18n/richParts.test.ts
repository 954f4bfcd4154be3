import type { TFunction } from 'i18next';
import { expect, test } from 'vitest';
import { richParts } from './richParts';

const saying = (sentence: string) =>
  ((_key: string, values: Record<string, string>) =>
    sentence.replace(/\{\{(\w+)\}\}/g, (_, name) => String(values[name]))) as unknown as TFunction;

test.each([
  {
    sentence: '{{name}} shared {{what}} with you',
    parts: ['Ona', ' shared ', '*Home*', ' with you'],
  },
  { sentence: '„{{what}}“ bendrina {{name}}', parts: ['„', '*Home*', '“ bendrina ', 'Ona'] },
  { sentence: '{{name}} ({{name}})', parts: ['Ona', ' (', 'Ona', ')'] },
  { sentence: '{{count}} tasks 🎉', parts: ['3 tasks 🎉'] },
])('$sentence', ({ sentence, parts }) => {
  const found = richParts(
    saying(sentence),
    'notifications.row.sharedWithYou',
    { name: 'Ona', what: 'Home' },
    { strong: ['what'], plain: { count: 3 } },
  );
  expect(found.map(({ text, strong }) => (strong ? `*${text}*` : text))).toEqual(parts);
});

test('a name may hold what stands for another value, and one that is missing is empty', () => {
  const parts = richParts(saying('{{name}}:{{what}}'), 'notifications.row.left', {
    name: '\uE001{{what}}',
    what: null,
  });
  expect(parts.map(({ text }) => text)).toEqual(['\uE001{{what}}', ':', '']);
});
