import { expect, test } from 'vitest';
import { extensionForMime, openFileName } from './fileNames';
import { getFilePlaceholder } from './filePlaceholder';

test.each([
  [{ name: 'report.PDF', mimeType: 'application/pdf' }, 'report.PDF'],
  [{ name: 'photo', mimeType: 'image/jpeg' }, 'photo.jpg'],
  [{ name: 'DATA.BIN', mimeType: 'application/zip' }, 'DATA.zip'],
  [{ name: 'data.bin', mimeType: 'application/unknown' }, 'data.bin'],
  [{ name: '../up\\a\nb.txt' }, 'ab.txt'],
  [{ name: '.bashrc', mimeType: 'text/plain' }, '.bashrc.txt'],
  [{ name: '..' }, 'file'],
  [{ id: 'x', mimeType: 'Text/Plain; charset=utf-8' }, 'x.txt'],
  [{ name: 'č'.repeat(150) }, 'č'.repeat(100)],
])('%o opens as %s', (file, expected) => {
  expect(openFileName(file)).toBe(expected);
});

test('a type is never looked up among the names of every object', () => {
  expect(extensionForMime('constructor')).toBe('');
});

test.each([
  [{ originalName: 'plan.Docx' }, 'DOC'],
  [{ originalName: 'song', mimeType: 'audio/x-own' }, 'AUDIO'],
  [{ originalName: 'a.sketch' }, 'SKET'],
  [undefined, 'FILE'],
])('the tile of %o says %s', (attachment, label) => {
  expect(getFilePlaceholder(attachment).label).toBe(label);
});
