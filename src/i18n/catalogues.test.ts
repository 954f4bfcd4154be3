import { describe, expect, test } from 'vitest';
import { enTranslation } from './en';
import { CATALOGUES } from './i18n';
import { LANGUAGES } from './languages';
import { ltTranslation } from './lt';

type Leaf = string | string[];

const FORM = /_(one|few|many|other)$/;
const familyOf = (key: string) => key.replace(FORM, '');

/** Every text by its key path, in catalogue order. */
function textsOf(node: object, path = ''): Map<string, Leaf> {
  const texts = new Map<string, Leaf>();
  for (const [name, value] of Object.entries(node)) {
    const key = path ? `${path}.${name}` : name;
    if (typeof value === 'string' || Array.isArray(value)) texts.set(key, value);
    else for (const [inner, text] of textsOf(value, key)) texts.set(inner, text);
  }
  return texts;
}

const english = textsOf(enTranslation);
const lithuanian = textsOf(ltTranslation);
const catalogues = Object.fromEntries(
  Object.entries(CATALOGUES).map(([language, { translation }]) => [language, textsOf(translation)]),
);
const familiesOf = (texts: Map<string, Leaf>) => [...new Set([...texts.keys()].map(familyOf))];

const placeholdersOf = (text: Leaf) =>
  [...new Set([text].flat().flatMap((line) => line.match(/\{\{\w+\}\}/g) ?? []))].sort().join(' ');

/** The plural forms of each text that has any, by its key without the form. */
function formsOf(texts: Map<string, Leaf>): Map<string, string[]> {
  const forms = new Map<string, string[]>();
  for (const key of texts.keys()) {
    const form = FORM.exec(key)?.[1];
    if (form) forms.set(familyOf(key), [...(forms.get(familyOf(key)) ?? []), form]);
  }
  return forms;
}

test.each(Object.entries(catalogues))('%s has the same keys in the same order', (_, texts) => {
  expect(familiesOf(texts)).toEqual(familiesOf(english));
});

test('every form of a text has the placeholders of its English one, and none is empty', () => {
  const expected = new Map([...english].map(([key, text]) => [familyOf(key), placeholdersOf(text)]));
  for (const texts of Object.values(catalogues)) {
    for (const [key, text] of texts) {
      expect(placeholdersOf(text), key).toBe(expected.get(familyOf(key)));
      for (const line of [text].flat()) expect(line.trim(), key).not.toBe('');
    }
  }
});

test('plural families are complete in each language', () => {
  const lithuanianForms = formsOf(lithuanian);
  for (const [family, forms] of lithuanianForms) expect(forms, family).toEqual(['one', 'few', 'other']);

  const englishForms = formsOf(english);
  for (const [family, forms] of englishForms) expect(forms, family).toEqual(['one', 'other']);
  // English says these with one text for every number.
  const single = ['summaryCard.newPart', 'summaryCard.plannedPart', 'summaryCard.plannedOnly'];
  expect([...lithuanianForms.keys()].filter((family) => !englishForms.has(family))).toEqual(single);
});

describe.each(Object.entries(catalogues))('%s', (_, texts) => {
  // Callers pick a variant by its number, from 0 to one below this count. So no number may be missing.
  test.each([
    ['dailyGreeting.yesterdayWin', 4],
    ['dailyGreeting.yesterdayWin_body', 3],
    ['dailyGreeting.todayLight', 4],
    ['dailyGreeting.todayClean', 4],
    ['initialSync.message', 4],
  ])('%s has %i variants', (family, size) => {
    const numbers = [...texts.keys()].filter(
      (key) => /^_\d+$/.test(key.slice(family.length)) && key.startsWith(family),
    );
    expect(numbers).toEqual(Array.from({ length: size }, (_, index) => `${family}_${index}`));
  });

  test.each([
    ['composer.day.weekday.', '0 1 2 3 4 5 6'],
    ['newHint.weekday.', '0 1 2 3 4 5 6'],
    ['allClear.tail.', 'night morning afternoon evening'],
    [
      'composerSlots.action.',
      'setReminder newTaskPosition camera gallery attach newNote addBookmark newList assign none',
    ],
    ['dateFormat.', 'monthDayCompact weekdayLong monthDay weekdayShort weekdayLongYear monthDayYear'],
    ['feedback.category.', 'bug feature_request praise other'],
    ['language.', `system ${LANGUAGES.join(' ')}`],
    ['lists.', 'work personal groceries'],
    ['newTaskPosition.', 'top bottom'],
    ['noteEditor.format.', 'bold italic underline strike code highlight'],
    ['sharing.role.', 'viewer editor viewerDesc editorDesc'],
    ['sharing.status.', 'pending declined revoked'],
    ['theme.', 'system light dark'],
    ['taskRow.overdueAgo.', 'now minutes hours days'],
    ['notifications.ago.', 'now minutes hours days'],
  ])('%s has a text for each value', (path, values) => {
    for (const value of values.split(' ')) expect(texts.get(path + value), path + value).toBeTypeOf('string');
  });

  test('texts that join others on one line keep their blank at the end', () => {
    expect(texts.get('dailyReminder.label')).toMatch(/: $/);
    expect(texts.get('deleteAccount.exportHintIntro')).toMatch(/\S $/);
    expect(texts.get('deleteAccount.exportHintOutro')).toMatch(/^ \S/);
  });

  test('the account page lists six losses', () => {
    expect(texts.get('deleteAccount.whatHappens')).toHaveLength(6);
  });
});
