import { isVideo, VIDEO } from '../db/attachmentKinds';
import i18n from '../i18n/i18n';
import { getStore } from '../store/access';
import { toast } from '../ui/toast';
import { finalizeAttachment, removeAttachmentPlaceholder } from './attachmentsSlice';
import { tellIfAwaitsRoom } from './awaitedRoom';
import { type CameraShot, deleteShotFiles, finishInTurn, stageShots } from './cameraShots';
import { forgetTake } from './keptTakes';
import { notePreparing } from './ownRun';
import { showStandIn } from './standIn';
import { finishCapture, finishVideo, stageCapture, stageVideo } from './taskAttachments';

const TAG = '[CameraCaptureScreen]';

/** A photo or video as a note receives it. The note's code then owns its files, and must delete them after use. */
export interface CapturedItem extends Pick<CameraShot, 'takeId'> {
  kind: CameraShot['kind'];
  path: string;
  posterPath?: string | null;
  width: number | null;
  height: number | null;
  durationMs?: number | null;
  recordedAt?: number | null;
}

interface TaskTarget {
  /** Whether `id` was a task's or a draft's when the camera opened. A draft that becomes a task keeps its id. */
  kind: 'task' | 'draft';
  id: string;
}
/** What the new photos and videos are added to when the user presses "Add". */
export type CameraTarget = TaskTarget | { kind: 'note'; noteId: string; onCaptured(items: CapturedItem[]): unknown };

export type ReadyShot = CameraShot & { path: string };

function capturedItemOf(shot: ReadyShot): CapturedItem {
  const { kind, takeId, path, posterPath, width, height, durationMs, recordedAt } = shot;
  const item = { kind, takeId, path, width, height };
  return kind === VIDEO ? { ...item, posterPath: posterPath ?? null, durationMs, recordedAt } : item;
}

const tellNotSaved = (error?: unknown) => {
  if (!tellIfAwaitsRoom(error)) toast.error(i18n.t('camera.commitFailed'));
};

/** Adds placeholders to the task while the camera is still open. The files are processed after it has closed. */
async function addToTask(shots: readonly ReadyShot[], { kind, id }: TaskTarget, leave: () => void): Promise<void> {
  const store = getStore();
  if (!store) return;

  const { dispatch } = store;
  let failures = 0;
  const staged = await stageShots(shots, {
    stage: (shot) => {
      const take = { ...shot, id: shot.takeId, taskId: id, capturedPath: shot.path };
      return shot.kind === VIDEO ? stageVideo(take) : stageCapture(take);
    },
    onStaged: (attachment) => {
      forgetTake({ takeId: attachment.id });
      showStandIn(store, attachment, { isDraft: kind === 'draft' });
    },
    onFailed: (shot, error) => {
      failures++;
      console.error(`${TAG} stage failed`, error);
      deleteShotFiles(shot);
    },
  });
  if (failures) tellNotSaved();
  leave();
  const finished = finishInTurn(staged, {
    finish: (attachment) => (isVideo(attachment) ? finishVideo(attachment) : finishCapture(attachment)),
    onReady: (attachment) => dispatch(finalizeAttachment({ attachment })),
    onFailed: (attachment, error) => {
      console.error(`${TAG} commit failed`, error);
      dispatch(removeAttachmentPlaceholder({ id: attachment.id, ownerId: id }));
      tellNotSaved(error);
    },
  });
  notePreparing(finished);
}

export async function handOver(shots: readonly ReadyShot[], target: CameraTarget, leave: () => void): Promise<void> {
  if (target.kind !== 'note') return addToTask(shots, target, leave);
  try {
    target.onCaptured(shots.map(capturedItemOf));
  } catch (error) {
    console.error(`${TAG} note callback threw`, error);
    tellNotSaved();
  }
  leave();
}
