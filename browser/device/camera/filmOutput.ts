import { inTime } from '../../../src/lib/inTime';
import type { FilmOutput, FilmRecorder, PixelSize } from '../../../src/platform/camera';
import { type Microphone, openMicrophone } from '../audioSession';
import { type FilmPicture, filmPictureOf } from './filmPicture';
import type { CameraPart, LiveCamera } from './liveCamera';
import { storeTake } from './takes';

const FILM_TYPE = 'video/mp4';
const AUDIO_BITS = 128_000;
/** How often the recorder hands out the data recorded so far. */
const SLICE_MS = 250;
/** The length of an MP4 fragment, each of which begins with a key frame. No film can be shorter than one. */
const PIECE_MS = 500;
/** A film is stopped this many seconds before it reaches the largest size, since more data arrives after the stop. */
const UNDERWAY_SECONDS = 2;
/** How long the encoder may take to begin. On a busy machine it has taken ten seconds. */
const START_PATIENCE_MS = 30_000;

/** How long to wait for the microphone: the browser may ask the user first. */
const QUESTION_SECONDS = 30;

export const recordsFilms = (): boolean => 'MediaRecorder' in globalThis && MediaRecorder.isTypeSupported(FILM_TYPE);

interface FilmWish {
  resolution: PixelSize;
  bitRate: number;
  audio: boolean;
}

interface FilmLimits {
  maxDuration: number;
  maxFileSize: number;
}

/** Opens the microphone. Null when there is none or it may not be used: the film is then recorded without sound. */
async function openSound(): Promise<Microphone | null> {
  const opening = openMicrophone();
  try {
    return await inTime(opening, QUESTION_SECONDS);
  } catch (error) {
    console.warn('[device] a film without sound', error);
    opening.then(
      (late) => late.stop(),
      () => {
        // There is no microphone to stop.
      },
    );
    return null;
  }
}

class PageFilmRecorder implements FilmRecorder {
  private readonly parts: Blob[] = [];
  private bytes = 0;
  private startedAt = 0;
  private endedAt = 0;
  private reason = '';
  private path = '';
  private failure: unknown = null;
  /** Set by the recorder's `start` event, which comes with the first fragment. A film stopped before that is empty. */
  private hasPieces = false;
  private readonly recorder: MediaRecorder;
  private tellStopped = () => {};
  private readonly stopped = new Promise<void>((resolve) => {
    this.tellStopped = resolve;
  });

  constructor(
    private readonly camera: LiveCamera,
    private readonly picture: FilmPicture,
    private readonly sound: Microphone | null,
    private readonly wish: FilmWish,
    private readonly limits: FilmLimits,
  ) {
    const tracks = sound ? [picture.track, sound.track] : [picture.track];
    this.recorder = new MediaRecorder(new MediaStream(tracks), {
      mimeType: FILM_TYPE,
      videoBitsPerSecond: wish.bitRate,
      audioBitsPerSecond: AUDIO_BITS,
      videoKeyFrameIntervalDuration: PIECE_MS,
    } as MediaRecorderOptions);
  }

  get isRecording(): boolean {
    return this.startedAt > 0 && !this.endedAt;
  }

  get recordedSeconds(): number {
    return this.startedAt ? ((this.endedAt || performance.now()) - this.startedAt) / 1000 : 0;
  }

  get recordedBytes(): number {
    return this.bytes;
  }

  get filePath(): string {
    if (!this.path) throw new Error('Nothing was recorded');
    return this.path;
  }

  private end(reason: string): void {
    if (!this.isRecording) return;
    this.endedAt = performance.now();
    this.reason = reason;
    if (this.hasPieces) this.stopRecorder();
  }

  /**
   * Stops the recorder, which may have stopped already with its camera. If its `stop` event never comes, the film
   * consists of the data received so far.
   */
  private stopRecorder(): void {
    if (this.recorder.state !== 'inactive') this.recorder.stop();
    inTime(this.stopped).catch(this.tellStopped);
  }

  private keep(part: Blob): void {
    this.parts.push(part);
    this.bytes += part.size;
    const underway = ((this.wish.bitRate + AUDIO_BITS) / 8) * UNDERWAY_SECONDS;
    if (this.bytes + underway > this.limits.maxFileSize) this.end('max-file-size-reached');
  }

  private async store(): Promise<void> {
    if (!this.bytes) throw this.failure ?? new Error('The camera gave no picture');
    this.path = await storeTake(new Blob(this.parts), 'mp4');
    if (this.failure) throw this.failure;
  }

  async start(onEnd: (path: string, reason: string) => void, onError: (error: unknown) => void): Promise<void> {
    const { recorder, picture, sound, limits } = this;
    const patience = setTimeout(() => this.stopRecorder(), START_PATIENCE_MS);
    const limit = setTimeout(() => this.end('max-duration-reached'), limits.maxDuration * 1000);
    const closing = this.camera.closing.add(() => this.end('stopped'));
    const release = () => {
      clearTimeout(patience);
      clearTimeout(limit);
      closing.remove();
      picture.stop();
      sound?.stop();
    };

    recorder.onstart = () => {
      clearTimeout(patience);
      this.hasPieces = true;
      if (this.endedAt) this.stopRecorder();
    };
    recorder.ondataavailable = ({ data }) => this.keep(data);
    recorder.onerror = (event) => {
      this.failure = (event as ErrorEvent).error ?? new Error('The recording broke off');
    };
    recorder.onstop = this.tellStopped;
    void this.stopped.then(() => {
      this.endedAt ||= performance.now();
      release();
      this.store().then(() => onEnd(this.path, this.reason || 'stopped'), onError);
    });
    try {
      recorder.start(SLICE_MS);
    } catch (error) {
      release();
      throw error;
    }
    this.startedAt = performance.now();
  }

  async stop(): Promise<void> {
    this.end('stopped');
  }
}

export class PageFilmOutput implements FilmOutput, CameraPart {
  private camera: LiveCamera | null = null;

  constructor(private readonly wish: FilmWish) {}

  connect(camera: LiveCamera | null): void {
    this.camera = camera;
  }

  async createRecorder(limits: FilmLimits): Promise<FilmRecorder> {
    const sound = this.wish.audio ? await openSound() : null;
    const { camera } = this;
    if (!camera) {
      sound?.stop();
      throw new Error('No camera is running');
    }
    const picture = filmPictureOf(camera, this.wish.resolution);
    try {
      return new PageFilmRecorder(camera, picture, sound, this.wish, limits);
    } catch (error) {
      picture.stop();
      sound?.stop();
      throw error;
    }
  }
}
