import { hashPassword } from '../../service/passwords';
import { openServices } from '../../service/services';
import { changeOf, PASSWORD } from '../../service/testDevice';
import { listToPayload, noteToPayload, taskToPayload } from '../../src/db/payloads';
import type { SyncChange } from '../../src/db/records';
import { type AccountSize, accountRows, idOf } from './largeAccount';

/** Signs in with `PASSWORD`; its members are called "member0" and so on, and may edit. */
export const OWNER = 'owner';
export const memberName = (index: number) => `member${index}`;

const PUSHED_CHANGES = 500;

/** Stores a large account and its members in the data folder of a service that does not run yet. */
export async function fillService(dataFolder: string, size: AccountSize, today: string): Promise<void> {
  const services = openServices(dataFolder);
  const { accounts, sessions, sharing, store, sync, tables } = services;
  const password = await hashPassword(PASSWORD);
  const accountOf = (username: string) => accounts.create({ email: `${username}@example.com`, password, username });
  const owner = accountOf(OWNER);
  sessions.start(owner, {});
  const [session] = sessions.ofAccount(owner.id);

  const { lists, tasks, notes, attachments } = accountRows(size, today);
  const changes: SyncChange[] = [
    ...lists.map((list) => changeOf('list', list.id, 'insert', listToPayload(list), list.sortKeyUpdatedAt)),
    ...tasks.map((task) => changeOf('task', task.id, 'insert', taskToPayload(task), task.updatedDate)),
    ...notes.map((note) => changeOf('note', note.id, 'insert', noteToPayload(note), note.updatedDate)),
  ];
  for (let at = 0; at < changes.length; at += PUSHED_CHANGES) {
    const { rejected, failed } = sync.push(session, 'bench', changes.slice(at, at + PUSHED_CHANGES) as never);
    if (rejected.length || failed.length) throw new Error(`Refused: ${JSON.stringify([...rejected, ...failed][0])}`);
    store.commit();
  }
  for (const { id, taskId, originalName, mimeType, fileSize, createdDate } of attachments)
    tables.attachments.put(id, {
      id,
      uploaderId: owner.id,
      ownerId: owner.id,
      entityType: 'task',
      entityId: taskId,
      fileName: originalName,
      mimeType,
      sizeBytes: fileSize,
      thumbnailMimeType: null,
      width: null,
      height: null,
      durationMs: null,
      createdAt: createdDate,
      confirmed: true,
    });

  const caller = { accountId: owner.id, clientId: null };
  const members = Array.from({ length: size.members }, (_, index) => accountOf(memberName(index)));
  for (let index = 0; index < size.sharedLists; index++) {
    const { share } = sharing.create(caller, 'list', idOf('list', index));
    store.commit();
    for (const { id } of members) {
      const invited = sharing.invite(caller, share.id, { accountId: id }, 'editor');
      sharing.answer({ accountId: id, clientId: null }, invited.id, 'accepted');
    }
  }
  store.close();
}
