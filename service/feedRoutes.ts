import { randomUUID } from 'node:crypto';
import { choiceOf, optionalWholeNumber, recordsOf, textOf, textsOf, wholeNumberOf } from './fields';
import { answer, bodyOf, callerOf, originOf, routes } from './http';
import type { Services } from './services';

const MAX_ENTRIES = 50;
const MAX_SEEN_IDS = 500;
/** A high limit, as one call marks all notifications as read that were shown during a visit to the feed. */
const MAX_READ_IDS = 10_000;
const FEEDBACK_CATEGORIES = ['bug', 'feature_request', 'praise', 'other'] as const;
const FEEDBACK_IMAGE_TYPES = ['image/png', 'image/jpeg', 'image/webp', 'image/heic'] as const;
const MAX_FEEDBACK_IMAGES = 3;
const MAX_FEEDBACK_IMAGE_BYTES = 5 * 1024 * 1024;

/** Routes for notifications, for marks on rows that the user has not seen yet, and for feedback. */
export function feedRoutes({ files, notifications, tables, unseen }: Services) {
  const api = routes();

  api.get('/notifications', (c) => {
    const { limit, before, beforeId, quiet } = c.req.query();
    const page = { limit: Number.parseInt(limit, 10) || undefined, withQuiet: quiet === '1', before, beforeId };
    return answer(c, notifications.page(c.get('account').id, page));
  });
  api.post('/notifications/read', async (c) => {
    const body = await bodyOf(c);
    const ids = body.all === true ? null : new Set(textsOf(body, 'ids', MAX_READ_IDS));
    const unreadCount = notifications.markRead(callerOf(c), ({ id }) => !ids || ids.has(id));
    return answer(c, { unreadCount });
  });
  api.post('/notifications/entries', async (c) => {
    const entries = recordsOf(await bodyOf(c), 'entries', MAX_ENTRIES);
    const { accountId, clientId } = callerOf(c);
    return answer(c, { notifications: notifications.addEntries(accountId, clientId, entries) });
  });

  api.get('/unseen', (c) => answer(c, { items: unseen.list(c.get('account').id) }));
  api.post('/unseen/seen', async (c) => {
    const entityIds = textsOf(await bodyOf(c), 'entityIds', MAX_SEEN_IDS);
    const { accountId, clientId } = callerOf(c);
    return answer(c, { removed: unseen.markSeen(accountId, clientId, entityIds) });
  });

  api.post('/feedback/attachments/presign', async (c) => {
    const images = recordsOf(await bodyOf(c), 'attachments', MAX_FEEDBACK_IMAGES);
    const { id: sessionId, accountId } = c.get('session');
    const slots = images.map((image, index) => {
      // A user's next feedback overwrites the pictures of the last one, so that nobody can fill the disk with them.
      const storageKey = `feedback-${accountId}-${index}`;
      const ticket = { name: storageKey, maxBytes: MAX_FEEDBACK_IMAGE_BYTES, sessionId };
      return {
        uploadUrl: files.uploadUrl(originOf(c), ticket),
        storageKey,
        fileName: textOf(image, 'fileName', 500),
        mimeType: choiceOf(image, 'mimeType', FEEDBACK_IMAGE_TYPES),
        sizeBytes: wholeNumberOf(image, 'sizeBytes', 0, MAX_FEEDBACK_IMAGE_BYTES),
      };
    });
    return answer(c, { slots });
  });
  api.post('/feedback', async (c) => {
    const body = await bodyOf(c);
    tables.feedback.put(randomUUID(), {
      accountId: c.get('account').id,
      createdAt: new Date().toISOString(),
      category: choiceOf(body, 'category', FEEDBACK_CATEGORIES),
      rating: optionalWholeNumber(body, 'rating', 1, 5),
      body: textOf(body, 'body', 10_000),
      clientContext: body.clientContext ?? null,
      attachments: body.attachments ? recordsOf(body, 'attachments', MAX_FEEDBACK_IMAGES) : [],
    });
    return answer(c);
  });

  return api;
}
