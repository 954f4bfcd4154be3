// These classes turn a camera's video into a stream of frames and back. TypeScript's types and some browsers lack them.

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

/** For browsers without streams of frames: a video element outside the page, which shows the camera once played. */
export function unseenVideo(track: MediaStreamTrack): HTMLVideoElement {
  const video = document.createElement('video');
  return Object.assign(video, { muted: true, playsInline: true, srcObject: new MediaStream([track]) });
}
