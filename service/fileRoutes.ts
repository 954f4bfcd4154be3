import { serveStatic } from '@hono/node-server/serve-static';
import type { AttachmentHolder } from './attachments';
import { textOf } from './fields';
import type { DownloadTicket, UploadTicket } from './files';
import { answer, bodyOf, type Call, callerOf, originOf, routes } from './http';
import { notFound } from './refusal';
import type { Services } from './services';
import { expired } from './uploads';

/** A media type with characters that a header cannot carry is replaced by the one for unknown data. */
const headerTypeOf = (mimeType: string) => (/^[ -~]+$/.test(mimeType) ? mimeType : 'application/octet-stream');

/** Uploads and downloads by presigned URL. As with a storage provider, the URL is enough, without a sign-in. */
export function storageRoutes({ files, seals, uploads }: Services) {
  const api = routes();

  api.put('/files/:ticket', async (c) => {
    const ticket = seals.open<UploadTicket>('upload', c.req.param('ticket'));
    if (!ticket) throw expired();
    await uploads.receive(ticket, c.req.raw.body);
    return answer(c);
  });

  api.get('/files/:ticket', async (c) => {
    const ticket = seals.open<DownloadTicket>('download', c.req.param('ticket'));
    if (!ticket) throw expired();
    const send = serveStatic<{ Bindings: Call['env'] }>({
      path: files.pathOf(ticket.name),
      onFound: () => {
        // Files come from other people and must not run as a page of the app (cross-site scripting).
        c.header('Content-Type', headerTypeOf(ticket.mimeType));
        c.header('X-Content-Type-Options', 'nosniff');
        c.header('Content-Security-Policy', "default-src 'none'; sandbox");
      },
    });
    const found = await send(c as never, async () => {});
    if (!found) throw notFound('File');
    return found;
  });

  return api;
}

export function attachmentRoutes({ attachments }: Services) {
  const api = routes();
  const accountOf = (c: Call) => c.get('account').id;

  const addFor = (holder: AttachmentHolder, path: string) => {
    api.post(`${path}/upload-url`, async (c) =>
      answer(c, attachments.announce(c.get('session'), holder, await bodyOf(c), originOf(c))),
    );
    api.post(`${path}/confirm`, async (c) => {
      const id = textOf(await bodyOf(c), 'attachmentId', 100);
      const { entityId } = attachments.confirm(callerOf(c), holder, id);
      const { downloadUrl } = attachments.download(accountOf(c), holder, entityId, id, originOf(c));
      return answer(c, { attachmentId: id, downloadUrl });
    });
    api.get(`${path}/:item/:attachment/download`, (c) => {
      const { item, attachment } = c.req.param();
      return answer(c, attachments.download(accountOf(c), holder, item, attachment, originOf(c)));
    });
    api.delete(`${path}/:item/:attachment`, async (c) => {
      const { item, attachment } = c.req.param();
      await attachments.remove(callerOf(c), holder, item, attachment);
      return answer(c);
    });
  };
  addFor('note', '/attachments/note');
  addFor('task', '/attachments');

  api.get('/attachments/:task', (c) => answer(c, attachments.list(accountOf(c), c.req.param('task'))));
  api.patch('/attachments/note/:note/:attachment/image-meta', async (c) => {
    const { note, attachment } = c.req.param();
    attachments.setDimensions(accountOf(c), note, attachment, await bodyOf(c));
    return answer(c);
  });

  return api;
}
