import type { ComponentType } from 'react';
import { seamOf } from './seam';

interface Notes {
  /** Turns between tasks and notes. Without it no seat is kept free beside the pill. */
  ModeToggle: ComponentType<{ size: number; color: string }> | null;
}

export const notesSeam = seamOf<Notes>({ ModeToggle: null });
