import { dedupDefaultLists } from '../db/defaultLists';
import { reconcileAfterFullPull } from '../db/fullPullRepairs';
import { tolvoBookmarksForward, tolvoNotesForward, tolvoTasksForward } from '../db/moveForward';
import { readyForNotes } from '../db/noteBodies';
import { withDbTransaction } from '../db/queue';
import { leaveDeletedLists } from '../db/referenceRepairs';
import { keepFromEndedLists } from '../db/refusedRows';
import { applyRemoteChange } from '../db/remoteMerge';
import { getSyncMeta, isFullPullDue, setFullPullDue, setLastSyncedCursor, setPullOpen } from '../db/syncMeta';
import { notificationsSeam } from '../seams/notifications';
import { tellEndedLists } from './refusals';
import { type SyncPullPage, syncApi } from './syncApi';
import {
  assertSameClient,
  checkExternalCursorAdvance,
  noteKnownCursor,
  SyncClientChanged,
  type SyncRun,
} from './syncRun';

const PULL_PAGE_LIMIT = 500;
const PULL_MAX_PAGES = 200;
const PULL_STUCK_PAGES = 3;

type PulledIds = Record<'task' | 'note' | 'bookmark' | 'list', Set<string>>;

let followsShares = false;

/** Whether pulls include the rows that a share adds or removes. Known from the last pull's answer. */
export function pullsFollowShares(): boolean {
  return followsShares;
}

let showPart: () => Promise<void> = async () => {};

/** Sets the function that shows the stored part of a long pull. It runs while the next part is being fetched. */
export function onPartPulled(show: () => Promise<void>): void {
  showPart = show;
}

/**
 * Stores one part of a pull together with its cursor, in one transaction, so that there is never one without the other.
 */
async function commitPage(
  run: SyncRun,
  { changes, cursor, hasMore }: SyncPullPage,
  seen: PulledIds | null,
): Promise<void> {
  await readyForNotes(changes);
  const endedLists = await withDbTransaction(async () => {
    await assertSameClient(run.clientId);
    const ended = await keepFromEndedLists(changes);
    for (const change of changes) {
      seen?.[change.entityType as keyof PulledIds]?.add(change.entityId);
      await applyRemoteChange(change);
    }
    if (cursor) await setLastSyncedCursor(cursor);
    await setPullOpen(hasMore);
    return ended;
  });
  tellEndedLists(endedLists);
  if (cursor) noteKnownCursor(cursor);
}

const warnNotShown = (error: unknown) => console.warn('[SyncEngine] showing a part of the pull failed', error);

interface PulledPages {
  listsSeen: boolean;
  /** The pull ended before the service had sent everything. */
  aborted: boolean;
}

async function pullPages(run: SyncRun, start: string | null, seen: PulledIds | null): Promise<PulledPages> {
  let cursor = start;
  let lastDistinct = start;
  let stuck = 0;
  let listsSeen = false;
  let shown = Promise.resolve();
  for (let pages = 1, hasMore = true; hasMore; pages++) {
    if (pages > PULL_MAX_PAGES) {
      console.warn('[SyncEngine] pull aborted — exceeded', PULL_MAX_PAGES, 'batches');
      return { listsSeen, aborted: true };
    }
    console.info('[SyncEngine] pull cursor=', cursor);
    const page = await syncApi.pull(cursor, PULL_PAGE_LIMIT);
    const { changes } = page;
    console.info('[SyncEngine] pull response: changes=', changes.length, page.cursor, page.hasMore);

    followsShares = page.followsShares === true;
    await shown;
    if (changes.length || (page.cursor && page.cursor !== cursor)) await commitPage(run, page, seen);
    // Not awaited here, so that this part is shown while the next one is being requested.
    if (page.hasMore && !run.full) shown = showPart().catch(warnNotShown);
    listsSeen ||= changes.some(({ entityType }) => entityType === 'list');
    run.pulled += changes.length;

    if (page.cursor === lastDistinct) {
      stuck++;
      if (stuck >= PULL_STUCK_PAGES) {
        console.warn('[SyncEngine] pull aborted — cursor stuck at', page.cursor, 'for', stuck, 'batches');
        return { listsSeen, aborted: true };
      }
    } else {
      stuck = 0;
      lastDistinct = page.cursor;
    }
    cursor = page.cursor;
    hasMore = page.hasMore;
  }
  await setPullOpen(false);
  return { listsSeen, aborted: false };
}

/** Removes rows that a complete pull from the beginning did not contain, as the service no longer has them. */
async function dropUnsent(run: SyncRun, seen: PulledIds): Promise<void> {
  try {
    const dropped = await reconcileAfterFullPull(seen);
    if (!dropped) return;
    console.info('[SyncEngine] full re-pull reconcile dropped', dropped, 'row(s)');
    run.healsRan = true;
  } catch (error) {
    console.warn('[SyncEngine] full re-pull reconcile failed', error);
  }
}

export async function pullRemoteChanges(run: SyncRun): Promise<void> {
  const meta = await getSyncMeta();
  if (!meta) return;
  if (meta.clientId !== run.clientId) throw new SyncClientChanged();
  const isDue = await isFullPullDue();
  run.full ||= isDue;
  if (run.full) noteKnownCursor(meta.lastSyncedCursor);
  else checkExternalCursorAdvance(run, meta.lastSyncedCursor);

  const start = isDue ? null : meta.lastSyncedCursor;
  const fromTheBeginning = run.full && start === null;
  const seen = fromTheBeginning
    ? { task: new Set<string>(), note: new Set<string>(), bookmark: new Set<string>(), list: new Set<string>() }
    : null;
  const { listsSeen, aborted } = await pullPages(run, start, seen);
  if (seen && !aborted) await dropUnsent(run, seen);
  if (isDue) await setFullPullDue(false);
  // A full pull has already replaced the rows whose changes were refused in this run's push.
  run.needsFullRepull = !isDue && (run.needsFullRepull || (await isFullPullDue()));
  if (run.pulled && !aborted && (await leaveDeletedLists())) run.healsRan = true;
  if (!listsSeen) return;
  run.healsRan = true;
  try {
    await dedupDefaultLists();
  } catch (error) {
    console.warn('[SyncEngine] dedupDefaultLists failed', error);
  }
}

/** Moves unfinished rows of past days to today again, after a pull or the answer to a push has put them back. */
export async function moveAfterPull(): Promise<void> {
  await tolvoTasksForward('pull');
  await tolvoNotesForward('pull');
  await tolvoBookmarksForward('pull');
}

/** Moves unfinished rows of past days to today, then adjusts the reminders to what was pulled. */
export async function settleAfterPull(run: SyncRun): Promise<void> {
  if (run.pulled) await moveAfterPull();
  if (!run.pulled && !run.externalCursorAdvance) return;
  try {
    await notificationsSeam.call.reconcileReminders('pull');
  } catch (error) {
    console.warn('[SyncEngine] reminder reconcile failed', error);
  }
}
