import { beforeEach, expect, test } from 'vitest';
import { nodeDevice } from '../../tests/nodeDevice';
import { provideDevice } from '../platform/device';
import type { AttachmentRecord } from './attachmentsSlice';
import { lightboxPageOf } from './lightboxPages';

beforeEach(() => provideDevice(nodeDevice()));

const REMOTE = { id: 'a', remoteUrl: 'r', hasRemoteThumbnail: 1 } as AttachmentRecord;

/** Names of the page's loader functions, that is, of what it would fetch from the service. */
const loaders = (attachment: Partial<AttachmentRecord>, taskId: string | null) =>
  Object.entries(lightboxPageOf({ ...REMOTE, ...attachment }, taskId))
    .filter(([, value]) => typeof value === 'function')
    .map(([name]) => name);

test.each<[string, Partial<AttachmentRecord>, string | null, string[]]>([
  ['a photo of another device', {}, 't', ['loadPhotoUri']],
  ['a photo of this one', { fileName: 'a.jpg' }, 't', []],
  ['a photo of a draft', {}, null, []],
  ['a film', { kind: 'video' }, 't', ['loadPosterUri', 'loadSourceUri']],
  ['a film with a thumbnail here', { kind: 'video', thumbName: 'a.jpg' }, 't', ['loadSourceUri']],
  ['a film without one anywhere', { kind: 'video', hasRemoteThumbnail: 0 }, 't', ['loadSourceUri']],
  ['a file', { kind: 'file' }, 't', []],
])('%s fetches what this device lacks', (_, attachment, taskId, expected) => {
  expect(loaders(attachment, taskId)).toEqual(expected);
});

test('the preview picture of a film that is still being prepared is not played', () => {
  const film = {
    ...REMOTE,
    kind: 'video',
    remoteUrl: null,
    status: 'pending',
    previewUri: 'file:///preview.jpg',
  } as const;
  expect(lightboxPageOf(film, 't')).toMatchObject({ thumbUri: film.previewUri, sourceUri: null });
});
