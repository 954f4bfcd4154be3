import type { ReactNode } from 'react';
import type { StyleProp, ViewStyle } from 'react-native';
import { GlassSurface } from './GlassSurface';
import { PressScale, type PressScaleProps } from './PressScale';

interface GlassButtonProps extends Omit<PressScaleProps, 'style' | 'children'> {
  fill: string;
  tint?: string | null;
  /** Fades the surface in and out. Callers fade the content themselves. */
  shown?: boolean;
  style?: StyleProp<ViewStyle>;
  children: ReactNode;
}

/** A button on one of the camera's floating surfaces. */
export function GlassButton({ fill, tint = null, shown = true, style, children, ...press }: GlassButtonProps) {
  return (
    <PressScale {...press}>
      <GlassSurface fill={fill} tint={tint} shown={shown} style={style}>
        {children}
      </GlassSurface>
    </PressScale>
  );
}
