// A camera's picture as a stream of frames. Neither is in the type library, and not every browser has them.

interface TrackStreams {
  MediaStreamTrackProcessor?: new (options: {
    track: MediaStreamTrack;
    maxBufferSize?: number;
  }) => { readable: ReadableStream<VideoFrame> };
  MediaStreamTrackGenerator?: new (options: {
    kind: 'video';
  }) => MediaStreamTrack & { writable: WritableStream<VideoFrame> };
}

export const { MediaStreamTrackProcessor, MediaStreamTrackGenerator } = globalThis as TrackStreams;

/** What such a browser has in their place: an element, on no page, that shows the picture once it is played. */
export function unseenVideo(track: MediaStreamTrack): HTMLVideoElement {
  const video = document.createElement('video');
  return Object.assign(video, { muted: true, playsInline: true, srcObject: new MediaStream([track]) });
}
