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
