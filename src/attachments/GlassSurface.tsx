import { useState } from 'react';
import { StyleSheet, View, type ViewProps } from 'react-native';
import Animated, { useAnimatedStyle } from 'react-native-reanimated';
import { device } from '../platform/device';
import { useFollowing } from './useFollowing';

/** Whether the camera's controls use the system's glass effect. Off in this build: they get a plain background. */
const HAS_GLASS: boolean = false;

interface GlassSurfaceProps extends ViewProps {
  tint?: string | null;
  fill?: string;
  /** Fades the background in and out. Callers fade the children themselves. */
  shown?: boolean;
  interactive?: boolean;
}

type CapsuleProps = Omit<GlassSurfaceProps, 'interactive'>;

function FilledCapsule({ tint, fill = 'transparent', shown, style, children, ...props }: CapsuleProps) {
  // The last tint is remembered, so that a removed one fades out in its own colour.
  const [lastTint, setLastTint] = useState(tint);
  if (tint && tint !== lastTint) setLastTint(tint);
  const shownOn = useFollowing(shown ? 1 : 0);
  const tintOn = useFollowing(tint ? 1 : 0);
  const filled = useAnimatedStyle(() => ({ opacity: shownOn.get() }));
  const tinted = useAnimatedStyle(() => ({ opacity: shownOn.get() * tintOn.get() }));
  return (
    <View {...props} style={[styles.capsule, style]}>
      <Animated.View style={[styles.layer, { backgroundColor: fill }, filled]} />
      <Animated.View style={[styles.layer, { backgroundColor: lastTint ?? 'transparent' }, tinted]} />
      {children}
    </View>
  );
}

/** The background of the camera's floating controls. */
export function GlassSurface({ tint = null, fill, shown = true, interactive = false, ...props }: GlassSurfaceProps) {
  const { glassView: Glass } = device();
  if (HAS_GLASS && Glass) return <Glass {...props} tint={tint} interactive={interactive} shown={shown} />;
  return <FilledCapsule {...props} tint={tint} fill={fill} shown={shown} />;
}

const styles = StyleSheet.create({
  capsule: { borderRadius: 999 },
  layer: { ...StyleSheet.absoluteFill, borderRadius: 999, pointerEvents: 'none' },
});
