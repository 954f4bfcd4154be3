import type { CodeOutput, ScannedCode } from '../../../src/platform/camera';
import type { CameraPart, LiveCamera } from './liveCamera';
import { MediaStreamTrackProcessor, unseenVideo } from './trackStreams';

const LOOK_EVERY_MS = 250;

/** Sends single pictures from the camera to the worker, for browsers that offer no stream of frames. */
function sendPictures(track: MediaStreamTrack, worker: Worker): () => void {
  const video = unseenVideo(track);
  video.play().catch(() => {
    // The camera has closed before it showed a picture.
  });
  let timer = 0;
  const send = async () => {
    const picture = await createImageBitmap(video).catch(() => undefined);
    worker.postMessage({ picture }, picture ? [picture] : []);
  };
  const wait = () => {
    timer = window.setTimeout(send, LOOK_EVERY_MS);
  };
  worker.addEventListener('message', ({ data }) => data.wantsNext && wait());
  wait();
  return () => {
    clearTimeout(timer);
    video.srcObject = null;
  };
}

export class PageCodeOutput implements CodeOutput, CameraPart {
  readonly reads = 'qr';
  private stop = () => {};

  constructor(private readonly report: { onCodes(codes: ScannedCode[]): void; onError(error: unknown): void }) {}

  connect(camera: LiveCamera | null): void {
    this.stop();
    this.stop = camera ? this.watch(camera.track.clone()) : () => {};
  }

  private watch(track: MediaStreamTrack): () => void {
    const worker = new Worker(new URL('./codeWorker.ts', import.meta.url), { type: 'module' });
    worker.onmessage = ({ data: { code } }) => {
      if (code) this.report.onCodes([{ rawValue: code, displayValue: code }]);
    };
    worker.onerror = (event) => this.report.onError(event.error ?? new Error(event.message));
    let endPictures = () => {};
    if (MediaStreamTrackProcessor) {
      const { readable } = new MediaStreamTrackProcessor({ track, maxBufferSize: 1 });
      worker.postMessage({ readable }, [readable]);
    } else endPictures = sendPictures(track, worker);
    return () => {
      endPictures();
      track.stop();
      worker.terminate();
    };
  }
}
