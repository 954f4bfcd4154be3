import type { CapturedItem } from '../attachments/cameraHandOver';
import type { GiveOwnFiles } from '../notes/ownFiles';
import type { MergeBodies } from '../notes/storedState';
import { seamOf } from './seam';

interface Notes {
  /** The engine of the documents is large and seldom needed, so it is loaded when two of them meet. */
  loadMerge(): Promise<MergeBodies>;
  /** Puts what the camera has taken for a note that is not open at its end. */
  addTakes(noteId: string, takes: CapturedItem[]): Promise<void>;
  /** For the copy of a note that names files. */
  loadOwnFiles(): Promise<GiveOwnFiles>;
}

export const notesSeam = seamOf<Notes>({
  loadMerge: () => Promise.reject(new Error('No notes to merge')),
  addTakes: () => Promise.reject(new Error('No notes to add to')),
  loadOwnFiles: () => Promise.reject(new Error('No notes to copy')),
});
