import type { MergeBodies } from '../notes/storedState';
import { seamOf } from './seam';

interface Notes {
  /** The engine of the documents is large and seldom needed, so it is loaded when two of them meet. */
  loadMerge(): Promise<MergeBodies>;
}

export const notesSeam = seamOf<Notes>({ loadMerge: () => Promise.reject(new Error('No notes to merge')) });
