import type { ReactNode } from 'react';
import type { StyleProp, ViewStyle } from 'react-native';
import { GlassSurface } from './GlassSurface';
import { PressScale, type PressScaleProps } from './PressScale';

interface GlassButtonProps extends Omit<PressScaleProps, 'style' | 'children'> {
  fill: string;
  tint?: string | null;
  /** Of the surface; what lies on it fades by itself. */
  shown?: boolean;
  style?: StyleProp<ViewStyle>;
  children: ReactNode;
}

/** A press on one of the camera's floating surfaces. */
export function GlassButton({ fill, tint = null, shown = true, style, children, ...press }: GlassButtonProps) {
  return (
    <PressScale {...press}>
      <GlassSurface fill={fill} tint={tint} shown={shown} style={style}>
        {children}
      </GlassSurface>
    </PressScale>
  );
}
