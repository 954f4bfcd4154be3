import type { ComponentType } from 'react';
import type { SharedValue } from 'react-native-reanimated';
import { seamOf } from './seam';

/** In window coordinates. */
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
  /** Of the medium, as far as they are known. */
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
  /** `fresh` after an address that did not play. */
  loadSourceUri: ((options: { fresh: boolean }) => Promise<string | null>) | null;
  durationMs: number | null;
}
export type MediaPage = PhotoPage | VideoPage;

export interface LightboxProps {
  pages: MediaPage[];
  initialId: string;
  from: MediaBox | null;
  /** Null closes in place. */
  getSourceRect(id: string): MediaBox | null;
  /** Source boxes move by the value less `at`. */
  track: { sv: SharedValue<number>; at: number };
  thumbUri: string | null;
  /** Covers the place that the picture left. */
  coverColor: string;
  onCloseStart(): void;
  onClosed(): void;
}

interface MediaViewer {
  /** Pictures and videos on the whole screen; null while there is nothing to show them. */
  Lightbox: ComponentType<LightboxProps> | null;
  /** Whether videos play in it; others are opened as files. */
  playsVideos(): boolean;
  /**
   * Shows the file that `locate` finds outside the app, under a name of its own. Tells the user of its failures. Null
   * while nothing can show it.
   */
  openFile:
    | ((file: { name: string; mimeType: string | null; locate(): Promise<string | null> }) => Promise<void>)
    | null;
  /** Tells the user that a file is on its way when that takes long. */
  whileDownloading<Value>(work: () => Promise<Value>): Promise<Value>;
}

export const mediaViewerSeam = seamOf<MediaViewer>({
  Lightbox: null,
  playsVideos: () => false,
  openFile: null,
  whileDownloading: (work) => work(),
});
