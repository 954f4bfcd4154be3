import { join } from 'node:path';
import { Accounts } from './accounts';
import { Attachments } from './attachments';
import { Avatars } from './avatars';
import { Changes } from './changes';
import { DefaultLists } from './defaultLists';
import { DeviceLinks } from './deviceLinks';
import { EmailVerification } from './emailVerification';
import { Feeds } from './feeds';
import { Files } from './files';
import { Leftovers } from './leftovers';
import { LiveChannel } from './live';
import { News } from './news';
import { Notifications } from './notifications';
import { Rights } from './rights';
import { Seals } from './seals';
import { Sessions } from './sessions';
import { Sharing } from './sharing';
import { Store } from './store';
import { Sync } from './sync';
import { Tables } from './tables';
import { UnseenItems } from './unseen';
import { Uploads } from './uploads';

export type Services = ReturnType<typeof openServices>;

/** Opens the data folder and connects the parts of the service that work on it. */
export function openServices(dataDir: string) {
  const store = new Store(dataDir);
  const tables = new Tables(store);
  const seals = new Seals(tables.key);
  const files = new Files(join(dataDir, 'files'), seals);
  const accounts = new Accounts(tables);
  const sessions = new Sessions(store, tables, seals);
  const live = new LiveChannel(store, tables, sessions);
  const rights = new Rights(tables);
  const feeds = new Feeds(store, tables);
  const changes = new Changes(tables, rights, feeds);
  const notifications = new Notifications(tables, accounts, live);
  const unseen = new UnseenItems(tables, rights, live);
  const sharing = new Sharing(tables, accounts, rights, feeds, notifications, live);
  const news = new News(tables, rights, notifications, unseen, sharing, live);
  const sync = new Sync(tables, feeds, changes, new DefaultLists(tables, accounts, feeds), news);
  const uploads = new Uploads(tables, accounts, rights, files);
  live.isBehind = (session, clientId) => sync.isBehind(session, clientId);
  return {
    store,
    tables,
    seals,
    files,
    accounts,
    sessions,
    live,
    notifications,
    unseen,
    sharing,
    sync,
    attachments: new Attachments(tables, rights, files, uploads, news),
    uploads,
    leftovers: new Leftovers(store, tables, files),
    avatars: new Avatars(accounts, files),
    deviceLinks: new DeviceLinks(tables),
    emailVerification: new EmailVerification(accounts, sharing, live, seals),
  };
}
