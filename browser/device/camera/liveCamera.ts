import type { CameraController, CameraDevice } from '../../../src/platform/camera';
import { Listeners } from '../listeners';

/** As many pixels as a phone's screen shows and a stored photo keeps. A larger picture would lower the frame rate. */
const WANTED = { width: { ideal: 1920 }, height: { ideal: 1080 }, frameRate: { ideal: 30 } };

const BUSY_PAUSE_MS = 1000;

/** These properties are missing in TypeScript's types. */
export interface CameraCapabilities extends MediaTrackCapabilities {
  focusMode?: string[];
  pointsOfInterest?: unknown;
  torch?: boolean;
}

/** A running camera with a digital zoom: preview, photos and films show the picture's middle, enlarged. */
export class LiveCamera implements CameraController {
  /** Called right before the camera stops, so that a recording can still be finished. */
  readonly closing = new Listeners();
  readonly zoomed = new Listeners<number>();
  readonly track: MediaStreamTrack;
  readonly minZoom: number;
  readonly maxZoom: number;
  private current = 1;
  private frame = 0;
  private endRamp = () => {};
  private isOpen = true;

  private constructor(
    readonly stream: MediaStream,
    device: CameraDevice,
  ) {
    this.track = stream.getVideoTracks()[0];
    this.minZoom = device.minZoom;
    this.maxZoom = device.maxZoom;
    // The camera was unplugged, or its permission withdrawn.
    this.track.addEventListener('ended', () => this.close());
  }

  /** Keeps trying while another program holds the camera. Resolves to null once `isWanted` is false. */
  static async open(device: CameraDevice, isWanted: () => boolean): Promise<LiveCamera | null> {
    const video = { ...WANTED, deviceId: { exact: device.id } };
    while (isWanted()) {
      try {
        return new LiveCamera(await navigator.mediaDevices.getUserMedia({ video }), device);
      } catch (error) {
        if ((error as Error).name !== 'NotReadableError') throw error;
        await new Promise((resolve) => setTimeout(resolve, BUSY_PAUSE_MS));
      }
    }
    return null;
  }

  close(): void {
    if (!this.isOpen) return;
    this.isOpen = false;
    this.stopRamp();
    this.closing.tell();
    this.track.stop();
  }

  get zoom(): number {
    return this.current;
  }

  capabilities(): CameraCapabilities {
    return this.track.getCapabilities?.() ?? {};
  }

  private show(zoom: number): void {
    this.current = Math.min(this.maxZoom, Math.max(this.minZoom, zoom));
    this.zoomed.tell(this.current);
  }

  private stopRamp(): void {
    cancelAnimationFrame(this.frame);
    this.endRamp();
    this.endRamp = () => {};
  }

  async setZoom(zoom: number): Promise<void> {
    this.stopRamp();
    this.show(zoom);
  }

  async cancelZoomAnimation(): Promise<void> {
    this.stopRamp();
  }

  /** Each doubling of the zoom takes equally long, so that the speed looks constant. */
  animateZoom(zoom: number, milliseconds: number): Promise<void> {
    this.stopRamp();
    const from = this.current;
    const start = performance.now();
    const step = (now: number) => {
      const share = milliseconds > 0 ? Math.min(1, Math.max(0, now - start) / milliseconds) : 1;
      this.show(from * (zoom / from) ** share);
      if (share < 1) this.frame = requestAnimationFrame(step);
      else this.stopRamp();
    };
    this.frame = requestAnimationFrame(step);
    return new Promise((resolve) => {
      this.endRamp = resolve;
    });
  }
}

/** What photo, film and code outputs share: the preview gives them the running camera, or null while there is none. */
export interface CameraPart {
  connect?(camera: LiveCamera | null): void;
}
