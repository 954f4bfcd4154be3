import type { RefObject } from 'react';
import { makeMutable } from 'react-native-reanimated';
import type { ComposerFieldCommands } from '../platform/composerField';
import { PILL_FLAP, type PillPlace } from './pillDress';

interface FieldNode {
  ref: RefObject<ComposerFieldCommands | null>;
}

// Here the UI thread finds the fields without a hop.
const dockNodeSV = makeMutable<FieldNode | null>(null);
const flapNodeSV = makeMutable<FieldNode | null>(null);

export function holdFieldNode(place: PillPlace, ref: FieldNode['ref']): () => void {
  const holder = place === PILL_FLAP ? flapNodeSV : dockNodeSV;
  holder.set({ ref });
  return () => holder.set(null);
}
