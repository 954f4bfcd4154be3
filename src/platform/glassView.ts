import type { ComponentType } from 'react';
import type { ViewProps } from 'react-native';

export interface GlassViewProps extends ViewProps {
  /** Null for none. */
  tint: string | null;
  interactive: boolean;
  shown: boolean;
}

/** The system's own frosted capsule; it draws its children inside. */
export type GlassView = ComponentType<GlassViewProps>;
