import type { PHOTO, VIDEO } from '../db/attachmentKinds';
import { device } from '../platform/device';
import { forgetTake } from './keptTakes';

/** A photo or video in the camera's tray. */
export interface CameraShot {
  id: string;
  kind: typeof PHOTO | typeof VIDEO;
  /** Its file is not there yet. */
  pending: boolean;
  /** Under which it outlives the page. */
  takeId?: string;
  /** Plain, and the same as "file://" text. */
  path?: string;
  uri?: string;
  /** Of a video. */
  posterPath?: string;
  posterUri?: string;
  /** Null until known. */
  width: number | null;
  height: number | null;
  /** Of a video; while it is pending, from its start to its end by the clock. */
  durationMs?: number | null;
  /** Epoch milliseconds at which a video began. */
  recordedAt?: number;
}

/** The take is nobody's any more. */
export function deleteShotFiles(shot: Pick<CameraShot, 'takeId' | 'path'> & { posterPath?: string | null }): void {
  const { path, posterPath } = shot;
  forgetTake(shot);
  for (const file of [path, posterPath]) {
    if (!file) continue;
    device()
      .utils.fsDeleteFile(file)
      .catch(() => {
        // What stays is cleared away at a later start.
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

/** Null when the slot has gone: what came for it is nobody's. */
export function withSlotFilled<Shot extends Slot>(
  list: readonly Shot[],
  id: string,
  fields: FieldsOf<Shot>,
): Shot[] | null {
  if (!list.some((shot) => shot.id === id)) return null;
  return list.map((shot) => (shot.id === id ? { ...shot, ...fields, pending: false } : shot));
}

/** Null when it had gone before. */
export function withoutSlot<Shot extends Slot>(list: readonly Shot[], id: string): Shot[] | null {
  const rest = list.filter((shot) => shot.id !== id);
  return rest.length < list.length ? rest : null;
}

/** What is told of a step must not end the steps after it. */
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

/** One after the other. Gives those that succeeded, in their order; never rejects. */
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

/** Of the whole process: what one visit to the camera left to do goes before the next visit's. */
let lastFinish: Promise<void> = Promise.resolve();

/** One after the other, and after all that were handed in before. Gives the end of the last one; never rejects. */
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
