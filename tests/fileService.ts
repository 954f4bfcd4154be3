import { attachmentRoutes, storageRoutes } from '../service/fileRoutes';
import { refuse, routes } from '../service/http';
import { Refusal } from '../service/refusal';
import type { Services } from '../service/services';
import type { Session } from '../service/tables';

/** The service's calls for files, as a phone that is signed in makes them. */
export function fileService(services: Services) {
  const api = routes();
  let session: Session;
  api.use(async (c, next) => {
    c.set('session', session);
    c.set('account', services.tables.accounts.get(session.accountId)!);
    await next();
  });
  for (const group of [storageRoutes, attachmentRoutes]) api.route('/api/v1', group(services));
  api.onError((error, c) => {
    if (error instanceof Refusal) return refuse(c, error);
    throw error;
  });
  return async (caller: Session, request: Request): Promise<Response> => {
    session = caller;
    return api.fetch(request);
  };
}
