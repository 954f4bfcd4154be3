import { demoteRejectedRows } from '../db/fullPullRepairs';
import type { PendingChange } from '../db/records';
import { takeOutOfList } from '../db/referenceRepairs';
import { dropRefusedPart, keepWithAuthor, sendWholeRow } from '../db/refusedRows';
import { isDayEntity } from '../db/rowChanges';
import { setFullPullDue } from '../db/syncMeta';
import i18n from '../i18n/i18n';
import { sharingSeam } from '../seams/sharing';
import { toast } from '../ui/toast';
import { notifyReorderRefused } from './reorderNotice';
import type { SyncRefusal } from './syncApi';
import type { SyncRun } from './syncRun';

// Whatever the service refuses of the user's changes: as much as possible goes on, the rest gives way to its version.

export interface Refused {
  change: PendingChange;
  refusal: SyncRefusal;
}

/** What is to be done once the answer stands in the database. */
export interface Refusals {
  /** Lists in which the user can no longer write. */
  endedLists: Set<string>;
  /** Rows that give way to the service's version. */
  lost: PendingChange[];
}

/** Each part of a change can be refused. The first refusal counts: the parts after it may only lack the refused one. */
export function refusedChanges(pending: readonly PendingChange[], rejected: readonly SyncRefusal[]): Refused[] {
  const refused = new Map<PendingChange, SyncRefusal>();
  for (const refusal of rejected) {
    const { code, entityType, entityId, reason } = refusal;
    console.warn('[SyncEngine] push reject:', code, entityType, entityId, reason);
    const change = pending.find((one) => one.entityId === entityId && one.entityType === entityType);
    if (change && !refused.has(change)) refused.set(change, refusal);
  }
  return [...refused].map(([change, refusal]) => ({ change, refusal }));
}

/** Those of which only a part was refused; all else of them is to be sent again. */
export async function dropRefusedParts(refused: readonly Refused[]): Promise<Set<PendingChange>> {
  const again = new Set<PendingChange>();
  for (const { change, refusal } of refused) {
    const { entityType, entityId } = change;
    if (isDayEntity(entityType) && (await dropRefusedPart(entityType, entityId, refusal))) again.add(change);
  }
  return again;
}

/** A row that the service lacks cannot begin with the few fields that were changed. */
const isPartial = ({ payload }: PendingChange) => !!payload && !('dateString' in payload && 'createdDate' in payload);

/** With the last one the right is back, yet the row has left the list here meanwhile. */
const ENDED_RIGHTS = new Set(['READ_ONLY', 'NOT_SHARED', 'CROSS_OWNER_MOVE']);

/** False when the row gives way to the service's version. */
async function goesOn({ change, refusal: { code } }: Refused, endedLists: Set<string>): Promise<boolean> {
  const { entityType, entityId, operation, coveredIds } = change;
  if (!isDayEntity(entityType)) return false;
  if (code === 'LIST_NOT_FOUND') {
    await takeOutOfList(entityType, entityId, operation === 'insert' ? 'insert' : 'update');
    return true;
  }
  if (code === 'INVALID_CHANGE' && isPartial(change)) {
    await sendWholeRow(entityType, entityId);
    return true;
  }
  if (!ENDED_RIGHTS.has(code)) return false;
  const kept = await keepWithAuthor(entityType, entityId, operation, coveredIds);
  if (kept?.list) endedLists.add(kept.list);
  return kept?.isCopy === false;
}

/** The service's version of what is lost comes back with a full re-pull, so its clocks must lose to that. */
export async function settleRefusals(refused: readonly Refused[]): Promise<Refusals> {
  const endedLists = new Set<string>();
  const lost: PendingChange[] = [];
  for (const one of refused) if (!(await goesOn(one, endedLists))) lost.push(one.change);
  await demoteRejectedRows(lost);
  if (lost.length) await setFullPullDue(true);
  return { endedLists, lost };
}

/** Names the lists outside of which something stays with its author. */
export function tellEndedLists(lists: Iterable<string>): void {
  for (const list of new Set(lists))
    toast.info(i18n.t('sharing.keptWithoutListTitle', { list }), { message: i18n.t('sharing.keptWithoutListBody') });
}

/** Once the answer stands in the database. */
export function followRefusals(run: SyncRun, refused: readonly Refused[], { endedLists, lost }: Refusals): void {
  if (!refused.length) return;
  run.healsRan = true;
  run.needsFullRepull ||= lost.length > 0;
  try {
    if (refused.some(({ refusal }) => refusal.code === 'REORDER_NOT_ALLOWED')) notifyReorderRefused();
    tellEndedLists(endedLists);
  } catch (error) {
    console.warn('[SyncEngine] telling of refusals failed', error);
  }
  sharingSeam.call
    .refetchSharingState()
    .catch((error) => console.warn('[SyncEngine] sharing refetch after reject failed', error));
}
