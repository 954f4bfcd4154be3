import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { openTestApp, type TestApp } from '../../tests/testApp';
import { addNote, moveNote, updateNoteBody } from '../store/notesSlice';
import { findLiveNote } from '../store/rowReveal';
import { NoteYDocBinding } from './noteBinding';
import { emptyDoc } from './noteDoc';
import { NOTE_SAVE_DEBOUNCE_MS, NOTE_SAVE_LONGEST_MS, NoteSaver, removeIfBlank } from './noteSaver';

const DAY = '2026-12-22';
const ref = { noteId: 'n', copyId: 'own' };
let app: TestApp;
let binding: NoteYDocBinding;
let saver: NoteSaver;

const note = () => findLiveNote(app.store.getState(), 'n');
const write = (html: string) => {
  binding.applyHtml(html);
  saver.editBody();
};

beforeEach(async () => {
  app = await openTestApp();
  app.dispatch(addNote({ id: 'n', dateString: DAY, title: 'List', body: '<p>milk</p>' }));
  binding = new NoteYDocBinding();
  binding.seedFromHtml('<p>milk</p>');
  saver = new NoteSaver(ref, false, () => binding);
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
});
afterEach(() => vi.useRealTimers());

test('two quick edits are saved once, after a pause', () => {
  const { dispatch } = app.store;
  const dispatched = vi.spyOn(app.store, 'dispatch').mockImplementation(dispatch);
  saver.editTitle('Lis');
  write('<p>milk, tea</p>');
  vi.advanceTimersByTime(NOTE_SAVE_DEBOUNCE_MS - 1);
  saver.editTitle('List');
  expect(note()?.body).toBe('<p>milk</p>');
  vi.advanceTimersByTime(NOTE_SAVE_DEBOUNCE_MS);
  expect(note()).toMatchObject({ title: 'List', body: '<p>milk, tea</p>', bodyCrdt: binding.encodedState() });
  // Once, for the body alone: the title is back to its stored value.
  expect(dispatched).toHaveBeenCalledTimes(1);
});

test('who writes without a pause loses no more than the last moment', () => {
  let text = '';
  for (let ms = 0; ms < 10 * NOTE_SAVE_LONGEST_MS; ms += 100) {
    text += 'a';
    write(`<p>${text}</p>`);
    vi.advanceTimersByTime(100);
  }
  const saved = note()!.body.length - '<p></p>'.length;
  expect(text.length - saved).toBeLessThanOrEqual(NOTE_SAVE_LONGEST_MS / 100);
});

test('a note that midnight moved to another day is still saved', () => {
  app.dispatch(moveNote({ id: 'n', dateString: DAY, newDateString: '2026-12-23' }));
  write('<p>eggs</p>');
  saver.flush();
  expect(note()).toMatchObject({ dateString: '2026-12-23', body: '<p>eggs</p>' });
});

test('an edit back to the opening text is saved when another device has written meanwhile', () => {
  app.dispatch(updateNoteBody({ id: 'n', dateString: DAY, body: '<p>milk eggs</p>' }));
  write('<p>milk</p>');
  saver.flush();
  expect(note()?.body).toBe('<p>milk</p>');
});

test('nothing is saved for somebody who may only read', () => {
  saver = new NoteSaver(ref, true, () => binding);
  write('<p>eggs</p>');
  saver.flush();
  expect(note()?.body).toBe('<p>milk</p>');
});

test.each([
  { left: 'with a title', title: 'List', body: '', doc: emptyDoc(), stays: true },
  { left: 'with text of another device', title: ' ', body: '<p>milk</p>', doc: emptyDoc(), stays: true },
  { left: 'with a picture', title: '', body: '', doc: [{ type: 'image' as const, attachmentId: 'i' }], stays: true },
  { left: 'empty', title: ' ', body: '<p> </p>', doc: emptyDoc(), stays: false },
])('a new note left $left stays: $stays', ({ title, body, doc, stays }) => {
  app.dispatch(addNote({ id: 'new', dateString: DAY, title, body }));
  removeIfBlank('new', doc);
  expect(!!findLiveNote(app.store.getState(), 'new')).toBe(stays);
});
