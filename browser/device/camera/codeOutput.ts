import type { CodeOutput, ScannedCode } from '../../../src/platform/camera';
import type { CameraPart, LiveCamera } from './liveCamera';
import { unseenVideo } from './trackStreams';

const LOOK_EVERY_MS = 250;

export class PageCodeOutput implements CodeOutput, CameraPart {
  readonly reads = 'qr';
  private stop = () => {};

  constructor(private readonly report: { onCodes(codes: ScannedCode[]): void; onError(error: unknown): void }) {}

  connect(camera: LiveCamera | null): void {
    this.stop();
    this.stop = camera ? this.watch(camera.track) : () => {};
  }

  private watch(track: MediaStreamTrack): () => void {
    const video = unseenVideo(track);
    video.play().catch(() => {
      // The camera has closed before it showed a picture.
    });
    const worker = new Worker(new URL('./codeWorker.ts', import.meta.url), { type: 'module' });
    let timer = 0;
    const look = async () => {
      const picture = await createImageBitmap(video).catch(() => null);
      worker.postMessage(picture, picture ? [picture] : []);
    };
    const lookSoon = () => {
      timer = window.setTimeout(look, LOOK_EVERY_MS);
    };
    worker.onmessage = ({ data: code }) => {
      lookSoon();
      if (code) this.report.onCodes([{ rawValue: code, displayValue: code }]);
    };
    worker.onerror = (event) => this.report.onError(event.error ?? new Error(event.message));
    lookSoon();
    return () => {
      clearTimeout(timer);
      video.srcObject = null;
      worker.terminate();
    };
  }
}
