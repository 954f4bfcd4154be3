import type { RefObject } from 'react';
import { makeMutable } from 'react-native-reanimated';
import type { ComposerFieldCommands } from '../platform/composerField';
import { COMPOSER_FIELD_DOCK, COMPOSER_FIELD_FLAP, composerFieldSV } from '../ui/sessionMotion';
import { PILL_FLAP, type PillPlace } from './pillDress';

interface FieldNode {
  ref: RefObject<ComposerFieldCommands | null>;
}

// The mounted fields, as animated values so that the UI thread can reach them without a hop to the logic thread.
const dockNodeSV = makeMutable<FieldNode | null>(null);
const flapNodeSV = makeMutable<FieldNode | null>(null);

export function holdFieldNode(place: PillPlace, ref: FieldNode['ref']): () => void {
  const holder = place === PILL_FLAP ? flapNodeSV : dockNodeSV;
  holder.set({ ref });
  return () => holder.set(null);
}

/** @offered Takes the focus from the text field in use. */
export function blurComposerFieldOnUI(): void {
  'worklet';
  const field = composerFieldSV.get();
  if (field === COMPOSER_FIELD_FLAP) flapNodeSV.get()?.ref.current?.blur();
  else if (field === COMPOSER_FIELD_DOCK) dockNodeSV.get()?.ref.current?.blur();
}
