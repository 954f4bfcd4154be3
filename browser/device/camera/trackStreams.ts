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

/** Creates a video element, not added to the page, from which single pictures of the camera can be taken. */
export function unseenVideo(track: MediaStreamTrack): HTMLVideoElement {
  const video = document.createElement('video');
  return Object.assign(video, { muted: true, playsInline: true, srcObject: new MediaStream([track]) });
}
