import type { CapturedItem } from '../attachments/cameraHandOver';
import type { GiveOwnFiles } from '../notes/ownFiles';
import type { MergeBodies } from '../notes/storedState';
import { seamOf } from './seam';

interface Notes {
  /** Loads the code that merges two versions of a note's text. It is large and seldom needed. */
  loadMerge(): Promise<MergeBodies>;
  /** Adds photos and videos from the camera at the end of a note that is not open. */
  addTakes(noteId: string, takes: CapturedItem[]): Promise<void>;
  /** Loads the code that gives a copied note its own copies of the files in its text. */
  loadOwnFiles(): Promise<GiveOwnFiles>;
}

export const notesSeam = seamOf<Notes>({
  loadMerge: () => Promise.reject(new Error('No notes to merge')),
  addTakes: () => Promise.reject(new Error('No notes to add to')),
  loadOwnFiles: () => Promise.reject(new Error('No notes to copy')),
});
