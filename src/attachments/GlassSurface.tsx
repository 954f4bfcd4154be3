import { useState } from 'react';
import { StyleSheet, View, type ViewProps } from 'react-native';
import Animated, { useAnimatedStyle } from 'react-native-reanimated';
import { device } from '../platform/device';
import { useFollowing } from './useFollowing';

/** Whether the system's own view draws the capsules. Where it is slow or looks foreign, plain views do. */
const HAS_GLASS: boolean = false;

interface GlassSurfaceProps extends ViewProps {
  tint?: string | null;
  fill?: string;
  /** The children stay; they fade by themselves. */
  shown?: boolean;
  interactive?: boolean;
}

type CapsuleProps = Omit<GlassSurfaceProps, 'interactive'>;

function FilledCapsule({ tint, fill = 'transparent', shown, style, children, ...props }: CapsuleProps) {
  // A tint that leaves fades out in its own colour.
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
