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

// Handles changes that the service refuses: saves as much of them as possible, and lets the service's version replace
// the rest.

export interface Refused {
  change: PendingChange;
  refusal: SyncRefusal;
}

/** What is left to do about refused changes once the service's answer has been stored. */
export interface Refusals {
  /** Lists in which the user can no longer write. */
  endedLists: Set<string>;
  /** Changes that are given up: the service's version replaces their rows. */
  lost: PendingChange[];
}

/**
 * A change that is sent in several parts can be refused several times. Only the first refusal counts, as later parts
 * may fail just because of it.
 */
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

/** Drops the refused part of changes that were refused only in part. Returns those changes, to be sent again. */
export async function dropRefusedParts(refused: readonly Refused[]): Promise<Set<PendingChange>> {
  const again = new Set<PendingChange>();
  for (const { change, refusal } of refused) {
    const { entityType, entityId } = change;
    if (isDayEntity(entityType) && (await dropRefusedPart(entityType, entityId, refusal))) again.add(change);
  }
  return again;
}

/** Whether the change has only a few of the row's fields, too few to create a row that the service lacks. */
const isPartial = ({ payload }: PendingChange) => !!payload && !('dateString' in payload && 'createdDate' in payload);

/**
 * Codes for refusals after the user has lost the right to write in a list. `CROSS_OWNER_MOVE` comes if the user has
 * that right again, but the phone has already taken the row out of the list.
 */
const ENDED_RIGHTS = new Set(['READ_ONLY', 'NOT_SHARED', 'CROSS_OWNER_MOVE']);

/** Saves a refused change in another way if possible. False when the service's version has to replace the row. */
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

/**
 * Saves refused changes in another way where possible. All other refused rows get old timestamps, so that the full
 * re-pull that follows can replace them.
 */
export async function settleRefusals(refused: readonly Refused[]): Promise<Refusals> {
  const endedLists = new Set<string>();
  const lost: PendingChange[] = [];
  for (const one of refused) if (!(await goesOn(one, endedLists))) lost.push(one.change);
  await demoteRejectedRows(lost);
  if (lost.length) await setFullPullDue(true);
  return { endedLists, lost };
}

/** Tells the user that they can no longer write in these lists, and that unsent changes are kept without a list. */
export function tellEndedLists(lists: Iterable<string>): void {
  for (const list of new Set(lists))
    toast.info(i18n.t('sharing.keptWithoutListTitle', { list }), { message: i18n.t('sharing.keptWithoutListBody') });
}

/** Call once the service's answer is stored. Tells the user what was refused, and refetches the sharing rights. */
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
