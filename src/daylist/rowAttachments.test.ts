import { expect, test, vi } from 'vitest';
import { followRowAttachments, listRowAttachments, retryRowAttachments } from './rowAttachments';

const { listRemoteAttachmentsAnew } = vi.hoisted(() => ({ listRemoteAttachmentsAnew: vi.fn() }));
vi.mock('../attachments/attachmentFetcher', () => ({ listRemoteAttachmentsAnew }));
vi.mock('../store/access', () => ({ getState: () => ({ auth: { isAuthenticated: true } }) }));

test('a task in view that the service could not be asked about is caught up on after a sync, once', async () => {
  // During a first sign-in the service cannot be asked yet, so the first request fails.
  listRemoteAttachmentsAnew.mockResolvedValueOnce(false).mockResolvedValue(true);
  const stop = followRowAttachments(() => listRowAttachments(['t']));
  await vi.waitFor(() => expect(listRemoteAttachmentsAnew).toHaveBeenCalledTimes(1));
  for (const _sync of [1, 2]) {
    await new Promise((resolve) => setTimeout(resolve));
    retryRowAttachments();
  }
  expect(listRemoteAttachmentsAnew).toHaveBeenCalledTimes(2);
  stop();
});
