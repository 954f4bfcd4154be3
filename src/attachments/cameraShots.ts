import type { PHOTO, VIDEO } from '../db/attachmentKinds';
import { device } from '../platform/device';
import { forgetTake } from './keptTakes';

/** A photo or video in the camera's tray. */
export interface CameraShot {
  id: string;
  kind: typeof PHOTO | typeof VIDEO;
  /** True until the shot's file has been saved. */
  pending: boolean;
  /** Id under which the photo or video is stored, so that it survives a reload of the app. */
  takeId?: string;
  /** The file's plain path, and the same as a "file://" URI. */
  path?: string;
  uri?: string;
  /** The video's poster frame, as a plain path and as a "file://" URI. */
  posterPath?: string;
  posterUri?: string;
  /** Null until known. */
  width: number | null;
  height: number | null;
  /** The length of a video. It is measured by the clock until the saved file tells the exact length. */
  durationMs?: number | null;
  /** Epoch milliseconds at which a video began. */
  recordedAt?: number;
}

/** Deletes the shot's files and its database record, so that the next start of the app does not restore the shot. */
export function deleteShotFiles(shot: Pick<CameraShot, 'takeId' | 'path'> & { posterPath?: string | null }): void {
  const { path, posterPath } = shot;
  forgetTake(shot);
  for (const file of [path, posterPath]) {
    if (!file) continue;
    device()
      .utils.fsDeleteFile(file)
      .catch(() => {
        // If this fails, a later start of the app deletes the file.
      });
  }
}

type Slot = Pick<CameraShot, 'id' | 'pending' | 'width' | 'height'>;
type FieldsOf<Shot> = Partial<Omit<Shot, 'id' | 'pending'>>;

export function withSlot<Shot extends Slot>(
  list: readonly Shot[],
  id: string,
  fields: Omit<Shot, keyof Slot> & Partial<Shot>,
): Shot[] {
  return [...list, { width: null, height: null, ...fields, id, pending: true } as Shot];
}

/** Fills in a shot that was pending. Null when the shot was deleted meanwhile: nobody needs its new file then. */
export function withSlotFilled<Shot extends Slot>(
  list: readonly Shot[],
  id: string,
  fields: FieldsOf<Shot>,
): Shot[] | null {
  if (!list.some((shot) => shot.id === id)) return null;
  return list.map((shot) => (shot.id === id ? { ...shot, ...fields, pending: false } : shot));
}

/** Removes a shot from the list. Null when the list does not contain it. */
export function withoutSlot<Shot extends Slot>(list: readonly Shot[], id: string): Shot[] | null {
  const rest = list.filter((shot) => shot.id !== id);
  return rest.length < list.length ? rest : null;
}

/** Runs a callback and logs its exceptions, so that they cannot stop the steps that follow. */
function safely<Args extends unknown[]>(callback: ((...args: Args) => void) | undefined, ...args: Args): void {
  try {
    callback?.(...args);
  } catch (error) {
    console.error('[cameraShots] callback threw', error);
  }
}

interface Staging<Shot, Staged> {
  stage(shot: Shot): Promise<Staged>;
  onStaged?(staged: Staged): void;
  onFailed?(shot: Shot, error: unknown): void;
}

/** Calls `stage` for one shot after another. Resolves to the successful results in order; never rejects. */
export async function stageShots<Shot, Staged>(
  shots: readonly Shot[],
  { stage, onStaged, onFailed }: Staging<Shot, Staged>,
): Promise<Staged[]> {
  const all: Staged[] = [];
  for (const shot of shots) {
    try {
      all.push(await stage(shot));
    } catch (error) {
      safely(onFailed, shot, error);
      continue;
    }
    safely(onStaged, all.at(-1)!);
  }
  return all;
}

interface Finishing<Item, Result> {
  finish(item: Item): Promise<Result>;
  onReady?(result: Result): void;
  onFailed?(item: Item, error: unknown): void;
}

/** Shared by all visits to the camera: the shots of one visit are finished before those of the next. */
let lastFinish: Promise<void> = Promise.resolve();

/** Finishes the items one after another, after those of earlier calls. Resolves after the last one; never rejects. */
export function finishInTurn<Item, Result>(
  items: readonly Item[],
  { finish, onReady, onFailed }: Finishing<Item, Result>,
): Promise<void> {
  for (const item of items) {
    lastFinish = lastFinish.then(async () => {
      let result: Result;
      try {
        result = await finish(item);
      } catch (error) {
        safely(onFailed, item, error);
        return;
      }
      safely(onReady, result);
    });
  }
  return lastFinish;
}
