import { expect, test } from 'vitest';
import * as Y from 'yjs';
import { newId } from '../lib/ids';
import { bodyOf } from './noteCrdt';
import { giveOwnFiles } from './ownFiles';
import { readState, writeState } from './storedState';

test('a foreign document that names a file where none can be is copied all the same', () => {
  const id = newId();
  const ydoc = new Y.Doc();
  const strange = new Y.XmlElement('img');
  bodyOf(ydoc).push([strange, new Y.Map(Object.entries({ type: 'image', attachmentId: id }))]);
  strange.setAttribute('attachmentId', id);
  const note = { body: `<img data-attachment-id="${id}" src="">`, bodyCrdt: writeState(ydoc) };
  const { body, bodyCrdt, copies } = giveOwnFiles(note, { from: 'theirs', to: 'own', waiting: [] });
  expect(copies).toMatchObject([{ noteId: 'own', copyOf: { id, noteId: 'theirs' } }]);
  expect(body).toContain(copies[0].id);
  expect((bodyOf(readState(bodyCrdt)!).get(1) as Y.Map<unknown>).get('attachmentId')).toBe(copies[0].id);
});
