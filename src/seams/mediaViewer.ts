import type { ComponentType } from 'react';
import type { SharedValue } from 'react-native-reanimated';
import { seamOf } from './seam';

/** Where a thumbnail is in the window, in points, and the radius of its corners. */
export interface MediaBox {
  x: number;
  y: number;
  width: number;
  height: number;
  radius: number;
}

interface PageOf<Kind> {
  id: string;
  kind: Kind;
  thumbUri: string | null;
  /** Size of the photo or video, if known. */
  width?: number;
  height?: number;
}
export interface PhotoPage extends PageOf<'image'> {
  photoUri: string | null;
  loadPhotoUri: (() => Promise<string | null>) | null;
}
export interface VideoPage extends PageOf<'video'> {
  loadPosterUri: (() => Promise<string | null>) | null;
  sourceUri: string | null;
  /** Finds the URL from which the video plays. `fresh` asks for a new URL, for when the last one did not play. */
  loadSourceUri: ((options: { fresh: boolean }) => Promise<string | null>) | null;
  durationMs: number | null;
}
export type MediaPage = PhotoPage | VideoPage;

export interface LightboxProps {
  pages: MediaPage[];
  initialId: string;
  from: MediaBox | null;
  /** Where this photo's or video's thumbnail is now. The closing lightbox shrinks into it, or fades if this is null. */
  getSourceRect(id: string): MediaBox | null;
  /** `sv` minus `at` is how far the thumbnails have scrolled since they were measured. */
  track: { sv: SharedValue<number>; at: number };
  thumbUri: string | null;
  /** The colour that covers the thumbnail while its picture is in the lightbox. */
  coverColor: string;
  onCloseStart(): void;
  onClosed(): void;
}

interface MediaViewer {
  /** Shows photos and videos full screen; null if the app has no such view. */
  Lightbox: ComponentType<LightboxProps> | null;
  /** Whether videos play in the lightbox. Otherwise they are opened as files. */
  playsVideos(): boolean;
  /**
   * Opens a file in another app, which gets it under the name `name`. `locate` resolves to the file's path. Failures
   * are shown to the user. Null if the app cannot open files.
   */
  openFile:
    | ((file: { name: string; mimeType: string | null; locate(): Promise<string | null> }) => Promise<void>)
    | null;
  /** Runs `work`, and tells the user that a file is being downloaded if it takes long. */
  whileDownloading<Value>(work: () => Promise<Value>): Promise<Value>;
}

export const mediaViewerSeam = seamOf<MediaViewer>({
  Lightbox: null,
  playsVideos: () => false,
  openFile: null,
  whileDownloading: (work) => work(),
});
