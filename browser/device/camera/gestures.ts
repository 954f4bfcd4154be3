import type { CameraController, CameraGesture, ZoomGesture } from '../../../src/platform/camera';
import { Listeners } from '../listeners';
import type { LiveCamera } from './liveCamera';

/** Touches that a preview passes to its gestures. Places run from 0 to 1 across the camera's picture. */
export interface PreviewTouches {
  tap?(x: number, y: number): void;
  pinchStart?(): void;
  /** `scale`: the fingers' distance, relative to that at the start of the pinch. */
  pinch?(scale: number): void;
}

export class TapToFocus implements CameraGesture, PreviewTouches {
  private target: LiveCamera | null = null;

  setTarget(camera: CameraController | null): void {
    this.target = camera as LiveCamera | null;
  }

  tap(x: number, y: number): void {
    if (!this.target) return;
    const { pointsOfInterest, focusMode } = this.target.capabilities();
    if (!pointsOfInterest) return;
    const wish = {
      pointsOfInterest: [{ x, y }],
      ...(focusMode?.includes('single-shot') && { focusMode: 'single-shot' }),
    };
    this.target.track
      .applyConstraints({ ...this.target.track.getConstraints(), advanced: [wish as MediaTrackConstraintSet] })
      .catch((error) => console.warn('[device] the camera cannot focus there', error));
  }
}

export class PinchToZoom implements ZoomGesture, PreviewTouches {
  private target: CameraController | null = null;
  private readonly zooms = new Listeners<number>();
  private startZoom = 1;

  setTarget(camera: CameraController | null): void {
    this.target = camera;
  }

  onZoom(callback: (zoom: number) => void) {
    return this.zooms.add(callback);
  }

  pinchStart(): void {
    this.startZoom = this.target?.zoom ?? 1;
  }

  pinch(scale: number): void {
    const { target } = this;
    if (!target) return;
    void target.setZoom(this.startZoom * scale);
    this.zooms.tell(target.zoom);
  }
}
