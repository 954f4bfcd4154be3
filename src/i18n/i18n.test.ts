import { beforeEach, expect, test } from 'vitest';
import { getWeekdayName } from '../lib/dates';
import { type Device, provideDevice } from '../platform/device';
import i18n, { changeLanguage, initI18n } from './i18n';

let languageTags: string[] = [];
provideDevice({ locale: { languageTags: () => languageTags } } as unknown as Device);

beforeEach(() => {
  languageTags = ['lt-LT'];
});

test.each([
  { name: 'the device decides', setting: null, tags: ['lt-LT', 'en-GB'], expected: 'lt' },
  { name: 'only the first language counts', setting: null, tags: ['de-DE', 'lt-LT'], expected: 'en' },
  { name: 'a device without languages', setting: null, tags: [], expected: 'en' },
  { name: 'a setting wins over the device', setting: 'en', tags: ['lt-LT'], expected: 'en' },
])('$name: $expected', ({ setting, tags, expected }) => {
  languageTags = tags;
  expect(initI18n(setting).language).toBe(expected);
  expect(getWeekdayName(0)).toBe(expected === 'lt' ? 'sekmadienis' : 'Sunday');
});

test('a switch is complete when it returns', () => {
  initI18n('en');
  changeLanguage(null);
  expect(i18n.t('undoToast.undo')).toBe('Anuliuoti');
  expect(getWeekdayName(1)).toBe('pirmadienis');

  changeLanguage('en');
  expect(i18n.t('undoToast.undo')).toBe('Undo');
});

test.each([
  ['lt', [1, 21, 101], 'nuotrauką'],
  ['lt', [2, 9, 22], 'nuotraukas'],
  ['lt', [0, 10, 11, 12, 19, 20, 30], 'nuotraukų'],
  ['en', [1], 'photo'],
  ['en', [0, 2, 21], 'photos'],
])('%s counts %j %s', (lng, counts, word) => {
  initI18n(null);
  for (const count of counts)
    expect(i18n.t('camera.addPhotos', { count, lng }).split(' ').slice(1)).toEqual([`${count}`, word]);
});

test('a key with forms in one language only', () => {
  initI18n('en');
  expect(i18n.t('summaryCard.newPart', { count: 3 })).toBe('3 new');
  expect(i18n.t('summaryCard.newPart', { count: 3, lng: 'lt' })).toBe('3 naujos');
});

test('a language without a catalogue stays current and shows English', () => {
  initI18n('pl');
  expect(i18n.language).toBe('pl');
  expect(i18n.t('camera.addPhotos', { count: 5 })).toBe('Add 5 photos');
});

test('a stored language that is no language tag does not stop the start', () => {
  initI18n('no such language');
  expect(i18n.t('common.cancel')).toBe('Cancel');
  expect(getWeekdayName(0)).toBe('Sunday');
});

test('an unknown key shows its default text or itself', () => {
  initI18n('en');
  expect(i18n.t('lists.garden', { defaultValue: 'Garden: <north> & south' })).toBe('Garden: <north> & south');
  expect(i18n.t('lists.garden')).toBe('lists.garden');
});

test('what users wrote is shown as they wrote it', () => {
  initI18n('en');
  for (const name of ['<b> & "c"', '{{count}}', '$t(common.cancel)', '$&'])
    expect(i18n.t('summaryCard.plannedOne', { name })).toBe(`Today: ${name}`);
});

test('a list is read whole', () => {
  initI18n('lt');
  expect(i18n.t('deleteAccount.whatHappens', { returnObjects: true })).toHaveLength(6);
});
