import { PHOTO, VIDEO } from '../db/attachmentKinds';
import i18n from '../i18n/i18n';
import { newId } from '../lib/ids';
import type { FilmOutput, FilmRecorder, PhotoOutput } from '../platform/camera';
import { device } from '../platform/device';
import { hapticImpact } from '../ui/haptics';
import { toast } from '../ui/toast';
import { fileUri, pendingPath, pictureName, posixPath } from './attachmentFiles';
import { type CameraTarget, handOver, type ReadyShot } from './cameraHandOver';
import { type CameraShot, deleteShotFiles, withoutSlot, withSlot, withSlotFilled } from './cameraShots';
import { keepTake } from './keptTakes';
import { takeStopReason, type VideoLimits } from './videoLimits';
import { makeVideoPoster, NO_POSTER } from './videoPoster';

const TAG = '[CameraCaptureScreen]';
/** How long the screen says which limit has ended a video. */
const STOP_REASON_MS = 2000;

type Refusal = 'camera.maxReached' | 'attachments.maxReached';
type Notice = Refusal | 'camera.commitFailed' | 'camera.takeFailed';

export interface VisitState {
  shots: readonly CameraShot[];
  /** Set from the press that starts a video to the one that stops it. `recorder` is null until the recording runs. */
  take: { recorder: FilmRecorder | null } | null;
  /** The limit that ended the last video. Cleared after a moment. */
  stopReason: 'length' | 'size' | null;
  isAdding: boolean;
}

/** A recording, from the press that starts it until its file has been kept or deleted. */
interface CameraTake {
  recorder: FilmRecorder | null;
  started: boolean;
  stopAsked: boolean;
  isOver: boolean;
  startedAt: number;
  slotId: string | null;
  done(): void;
}

/** Title and message of the dialog that asks whether to discard the shots. */
function discardWords(shots: readonly CameraShot[]) {
  const count = shots.length;
  const videos = shots.filter(({ kind }) => kind === VIDEO).length;
  if (!videos) return [i18n.t('camera.discardTitle'), i18n.t('camera.discardMessage', { count })];
  if (videos === count) return [i18n.t('camera.discardTitleVideos'), i18n.t('camera.discardMessageVideos', { count })];
  return [i18n.t('camera.discardTitleMedia'), i18n.t('camera.discardMessageMedia', { count })];
}

/**
 * The photos and videos of one visit to the camera. The visit owns their files until they are added or discarded, and
 * deletes files that arrive after that. `takePhoto` and `startTake` do nothing without an `output`, which is null while
 * no camera is running.
 */
export class CameraVisit {
  private current: VisitState = { shots: [], take: null, stopReason: null, isAdding: false };
  private readonly listeners = new Set<() => void>();
  /** True once the user has decided to leave, so that the navigation does not ask again whether to discard shots. */
  isLeaving = false;
  private slots = 0;
  private isOpen = true;
  private isHandedOver = false;
  private isAsking = false;
  private hasPhotoInFlight = false;
  private photoDone: Promise<void> = Promise.resolve();
  private take: CameraTake | null = null;
  private takeDone: Promise<void> = Promise.resolve();
  private reasonTimer: ReturnType<typeof setTimeout> | undefined;

  constructor(private readonly target: CameraTarget) {}

  readonly state = (): VisitState => this.current;

  readonly subscribe = (listener: () => void) => {
    this.listeners.add(listener);
    return () => void this.listeners.delete(listener);
  };

  private set(changes: Partial<VisitState>): void {
    this.current = { ...this.current, ...changes };
    for (const listener of this.listeners) listener();
  }

  private tell(kind: 'info' | 'error', key: Notice): void {
    if (this.isOpen) toast[kind](i18n.t(key));
  }

  /** False as soon as a video is stopped: its file can take long to save, but the next shot need not wait for that. */
  get isBusy(): boolean {
    return this.hasPhotoInFlight || !!this.current.take || this.current.isAdding;
  }

  get isAdding(): boolean {
    return this.current.isAdding;
  }

  get holdsSomething(): boolean {
    const { shots, take, isAdding } = this.current;
    return shots.length > 0 || !!take || isAdding;
  }

  // The tray

  private addShotSlot(fields: Pick<CameraShot, 'kind'> & Partial<CameraShot>): string {
    const id = `shot-${++this.slots}`;
    this.set({ shots: withSlot<CameraShot>(this.current.shots, id, fields) });
    return id;
  }

  /** False when the shot is no longer wanted, because it was deleted or the visit is over. */
  private fillShotSlot(id: string, fields: Partial<CameraShot>): boolean {
    const shots = this.isOpen && !this.isHandedOver && withSlotFilled(this.current.shots, id, fields);
    if (shots) this.set({ shots });
    return !!shots;
  }

  private dropShotSlot(id: string): void {
    const shots = this.isOpen && withoutSlot(this.current.shots, id);
    if (shots) this.set({ shots });
  }

  readonly shotWithId = (id: string) => this.current.shots.find((shot) => shot.id === id);

  readonly setPhotoSize = (id: string, width: number, height: number): void => {
    const shot = this.shotWithId(id);
    if (shot?.kind !== PHOTO || !(width > 0 && height > 0)) return;
    if (shot.width === width && shot.height === height) return;
    this.set({ shots: this.current.shots.map((other) => (other === shot ? { ...shot, width, height } : other)) });
  };

  readonly deleteReviewedShot = ({ id }: Pick<CameraShot, 'id'>): void => {
    hapticImpact('light');
    const shot = this.shotWithId(id);
    if (!shot) return;
    deleteShotFiles(shot);
    this.dropShotSlot(id);
  };

  private hasRoom(room: number, refusal: Refusal): boolean {
    if (this.current.shots.length < room) return true;
    hapticImpact('light');
    this.tell('info', refusal);
    return false;
  }

  // Photos

  /** Takes a photo. False when the press is ignored. */
  takePhoto({ output, flash, room }: { output: PhotoOutput | null; flash: 'on' | 'off'; room: number }): boolean {
    if (this.isBusy || !this.hasRoom(room, 'camera.maxReached') || !output) return false;
    hapticImpact('medium');
    this.hasPhotoInFlight = true;
    const slotId = this.addShotSlot({ kind: PHOTO });
    this.photoDone = this.keepPhoto(slotId, () => output.takePhoto({ flash, sound: true }));
    return true;
  }

  private async keepPhoto(slotId: string, capture: () => Promise<string>): Promise<void> {
    try {
      const take = await keepTake({ kind: PHOTO, path: posixPath(await capture()) }, this.target);
      if (!this.fillShotSlot(slotId, { ...take, uri: fileUri(take.path) })) deleteShotFiles(take);
    } catch (error) {
      console.error(`${TAG} no photo was taken`, error);
      this.dropShotSlot(slotId);
      this.tell('error', 'camera.commitFailed');
    } finally {
      this.hasPhotoInFlight = false;
    }
  }

  // Videos

  /** Starts a recording. False when the press is ignored. */
  startTake({ output, limits, room }: { output: FilmOutput | null; limits: VideoLimits; room: number }): boolean {
    if (this.isBusy || !this.hasRoom(room, 'attachments.maxReached') || !output) return false;
    hapticImpact('medium');
    let done = () => {};
    const before = this.takeDone;
    // `takeDone` also waits for the video recorded before this one, whose poster may still be in the making.
    this.takeDone = new Promise<void>((resolve) => {
      done = resolve;
    }).then(() => before);
    const take: CameraTake = {
      ...{ recorder: null, started: false, stopAsked: false, isOver: false, slotId: null },
      ...{ startedAt: Date.now(), done },
    };
    this.take = take;
    clearTimeout(this.reasonTimer);
    this.set({ take: { recorder: null }, stopReason: null });
    void this.record(take, output, limits);
    return true;
  }

  private async record(take: CameraTake, output: FilmOutput, { maxDuration, maxFileSize }: VideoLimits): Promise<void> {
    try {
      const recorder = await output.createRecorder({ maxDuration, maxFileSize });
      take.recorder = recorder;
      await recorder.start(
        (path, reason) => void this.onTakeEnded(take, path, reason),
        (error) => void this.onTakeFailed(take, error),
      );
      take.started = true;
      if (take.stopAsked) this.stopRecorder(recorder);
      else if (this.take === take && this.isOpen) this.set({ take: { recorder } });
    } catch (error) {
      if (take.isOver) return;
      take.isOver = true;
      console.error(`${TAG} the take did not start`, error);
      this.dropTake(take);
      this.endTake(take);
      take.done();
    }
  }

  /** Stops the recording and puts the video into the tray at once. Saving its file can take a while longer. */
  readonly stopTake = (): void => {
    const { take } = this;
    if (!take || take.stopAsked) return;
    take.stopAsked = true;
    this.ensureTakeSlot(take);
    if (this.isOpen) this.set({ take: null });
    if (take.started && take.recorder) this.stopRecorder(take.recorder);
  };

  private stopRecorder(recorder: FilmRecorder): void {
    recorder.stop().catch(() => {
      // Even when this call fails, the recorder reports the end of the recording through its callbacks.
    });
  }

  private ensureTakeSlot(take: CameraTake): string {
    const { startedAt } = take;
    take.slotId ??= this.addShotSlot({ kind: VIDEO, durationMs: Date.now() - startedAt, recordedAt: startedAt });
    return take.slotId;
  }

  private endTake(take: CameraTake): void {
    if (this.take !== take) return;
    this.take = null;
    if (this.isOpen) this.set({ take: null });
  }

  private async onTakeEnded(take: CameraTake, path: string, reason: string): Promise<void> {
    if (take.isOver) return;
    take.isOver = true;
    this.endTake(take);
    const stopReason = takeStopReason(reason);
    // The next recording may already run. The limit of the last one would then be shown beside its time.
    if (stopReason && this.isOpen && !this.current.take) {
      hapticImpact('light');
      this.set({ stopReason });
      clearTimeout(this.reasonTimer);
      this.reasonTimer = setTimeout(() => this.set({ stopReason: null }), STOP_REASON_MS);
    }
    await this.keepFilm(take, path);
    take.done();
  }

  /** Saves the part of the video that was recorded before the error. */
  private async onTakeFailed(take: CameraTake, error: unknown): Promise<void> {
    if (take.isOver) return;
    take.isOver = true;
    console.warn(`${TAG} take ended with an error`, error);
    this.endTake(take);
    let path: string | undefined;
    try {
      path = take.recorder?.filePath;
    } catch {
      // The recorder has written no file.
    }
    if (path) await this.keepFilm(take, path);
    else this.dropTake(take);
    take.done();
  }

  private dropTake({ slotId }: CameraTake): void {
    if (slotId) this.dropShotSlot(slotId);
    this.tell('error', 'camera.takeFailed');
  }

  private async keepFilm(take: CameraTake, pathOrUri: string): Promise<void> {
    if (!this.isOpen || this.isHandedOver) {
      deleteShotFiles({ path: posixPath(pathOrUri) });
      return;
    }
    const slotId = this.ensureTakeSlot(take);
    const kept = await keepTake({ kind: VIDEO, path: posixPath(pathOrUri), recordedAt: take.startedAt }, this.target);
    const { path } = kept;
    const posterPath = pendingPath(pictureName(`take-${newId()}`));
    const video = await makeVideoPoster(path, posterPath);
    const poster = video !== NO_POSTER && { posterPath, posterUri: fileUri(posterPath), ...video };
    if (video && this.fillShotSlot(slotId, { ...kept, uri: fileUri(path), ...poster })) return;
    deleteShotFiles({ ...kept, posterPath });
    if (!video) this.dropTake(take);
  }

  // Leaving the camera

  /** Adds the shots to the target, then leaves. Waits for shots that are still being saved. */
  async commitShots(leave: () => void): Promise<void> {
    if (this.current.isAdding || !this.current.shots.length) return;
    hapticImpact('medium');
    this.set({ isAdding: true });
    await this.photoDone;
    await this.takeDone;
    this.isHandedOver = true;
    const ready = this.current.shots.filter((shot): shot is ReadyShot => !shot.pending && !!shot.path);
    await handOver(ready, this.target, leave);
  }

  /** Leaves the camera. If photos or videos would be discarded, the user must confirm that first. */
  async confirmDiscard(leave: () => void): Promise<void> {
    if (this.current.isAdding || this.isAsking) return;
    this.isAsking = true;
    if (this.take) {
      this.stopTake();
      await this.takeDone;
    }
    const keep = () => {
      this.isAsking = false;
    };
    const { shots, isAdding } = this.current;
    // While the video was being saved, the user may have pressed "Add" or the screen may have closed. Then there is no
    // need to ask whether to discard the photos and videos.
    if (!this.isOpen || isAdding) return keep();
    if (!shots.length) {
      keep();
      return leave();
    }
    const discard = () => {
      this.isHandedOver = true;
      for (const shot of this.current.shots) deleteShotFiles(shot);
      leave();
    };
    const [title, message] = discardWords(shots);
    device().alerts.show({
      ...{ title, message, cancelable: true, onDismiss: keep },
      buttons: [
        { text: i18n.t('common.cancel'), style: 'cancel', onPress: keep },
        { text: i18n.t('camera.discard'), style: 'destructive', onPress: discard },
      ],
    });
  }

  readonly open = (): void => {
    this.isOpen = true;
  };

  /** Call when the screen has closed. Deletes the photos and videos that were not added. */
  readonly close = (): void => {
    this.isOpen = false;
    clearTimeout(this.reasonTimer);
    this.stopTake();
    if (!this.isHandedOver) for (const shot of this.current.shots) deleteShotFiles(shot);
  };
}
