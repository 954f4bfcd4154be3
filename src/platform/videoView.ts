import type { ComponentType, Ref } from 'react';

export interface VideoPlayerHandle {
  seek(ms: number): void;
}

export interface VideoViewProps {
  ref?: Ref<VideoPlayerHandle>;
  /** A "file://" text or an address of the service. */
  source: string;
  paused: boolean;
  muted: boolean;
  /** After each change of the source: the size in pixels, and the length. */
  onVideoReady(video: { width: number; height: number; durationMs: number }): void;
  onVideoFirstFrame(): void;
  onVideoProgress(progress: { positionMs: number; durationMs: number }): void;
  onVideoEnd(): void;
  /** "expired": the address ran out, and a fresh one will do. The message is for the log. */
  onVideoError(failure: { code: string; message: string }): void;
}

/** Plays a video, scaled to fit into its parent. */
export type VideoView = ComponentType<VideoViewProps>;
