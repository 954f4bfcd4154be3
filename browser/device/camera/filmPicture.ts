import type { PixelSize } from '../../../src/platform/camera';
import type { LiveCamera } from './liveCamera';
import { MediaStreamTrackGenerator, MediaStreamTrackProcessor } from './trackStreams';

/** Fits the camera's picture into the wanted size, held upright or sideways. Encoders need an even width and height. */
export function filmSize(camera: PixelSize, wanted: PixelSize): PixelSize {
  const longer = Math.max(wanted.width, wanted.height) / Math.max(camera.width, camera.height);
  const shorter = Math.min(wanted.width, wanted.height) / Math.min(camera.width, camera.height);
  const scale = Math.min(1, longer, shorter);
  const even = (side: number) => Math.max(2, Math.round((side * scale) / 2) * 2);
  return { width: even(camera.width), height: even(camera.height) };
}

export interface FilmPicture {
  track: MediaStreamTrack;
  stop(): void;
}

/** The camera's picture for a film: in the film's size, and zoomed like the preview. */
export function filmPictureOf(camera: LiveCamera, wanted: PixelSize): FilmPicture {
  const source = camera.track.clone();
  if (!MediaStreamTrackProcessor || !MediaStreamTrackGenerator) return { track: source, stop: () => source.stop() };

  const { width = wanted.width, height = wanted.height } = source.getSettings();
  const { readable } = new MediaStreamTrackProcessor({ track: source });
  const track = new MediaStreamTrackGenerator({ kind: 'video' });
  const { writable } = track;
  const worker = new Worker(new URL('./filmWorker.ts', import.meta.url), { type: 'module' });
  const size = filmSize({ width, height }, wanted);
  worker.postMessage({ zoom: camera.zoom, readable, writable, size }, [readable, writable]);
  const zoomed = camera.zoomed.add((zoom) => worker.postMessage({ zoom }));
  return {
    track,
    stop: () => {
      zoomed.remove();
      source.stop();
      track.stop();
      worker.terminate();
    },
  };
}
