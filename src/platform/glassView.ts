import type { ComponentType } from 'react';
import type { ViewProps } from 'react-native';

export interface GlassViewProps extends ViewProps {
  /** The colour of the glass; null for none. */
  tint: string | null;
  interactive: boolean;
  shown: boolean;
}

/** A capsule of frosted glass, drawn by the system with the children inside. */
export type GlassView = ComponentType<GlassViewProps>;
