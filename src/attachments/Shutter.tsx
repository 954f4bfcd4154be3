import { StyleSheet, View } from 'react-native';
import Animated, { type SharedValue, useAnimatedProps, useAnimatedStyle } from 'react-native-reanimated';
import Svg, { Circle } from 'react-native-svg';
import { clamp01 } from '../lib/rubberBand';
import { SHUTTER_SIZE } from './cameraLayout';
import { PressScale } from './PressScale';

const SHUTTER_RING = 4;
const SHUTTER_DISC = 60;
/** Side of the square that the disc turns into while a video is recorded. */
const SHUTTER_SQUARE = 28;
const SHUTTER_SQUARE_RADIUS = 7;
const SQUARE_SCALE = SHUTTER_SQUARE / SHUTTER_DISC;
/** The disc is scaled down to become the square. That shrinks this corner radius to `SHUTTER_SQUARE_RADIUS`. */
const SQUARE_CORNER = SHUTTER_SQUARE_RADIUS / SQUARE_SCALE;
const RING_RADIUS = (SHUTTER_SIZE - SHUTTER_RING) / 2;
const RING_LENGTH = 2 * Math.PI * RING_RADIUS;
const AT_CAP_OPACITY = 0.35;

const AnimatedCircle = Animated.createAnimatedComponent(Circle);

interface ShutterProps {
  /** 0 for photos, 1 for videos. */
  modeSV: SharedValue<number>;
  /** 1 while a video is recorded. */
  recSV: SharedValue<number>;
  /** How much of its limit the recording has used, 0 to 1. */
  ringSV: SharedValue<number>;
  /** True when no more photos or videos fit. A press still calls `onPress`, which tells the user why. */
  atCap: boolean;
  onPress(): void;
  accessibilityLabel: string;
  ringInk: string;
  photoFill: string;
  recordFill: string;
  reduceMotion: boolean;
}

type Discs = Pick<ShutterProps, 'modeSV' | 'recSV' | 'photoFill' | 'recordFill' | 'reduceMotion'>;

/** The disc shrinks into a square during a recording. With reduced motion the two cross-fade instead. */
function ShutterDiscs({ modeSV, recSV, photoFill, recordFill, reduceMotion }: Discs) {
  const photo = useAnimatedStyle(() => ({ opacity: 1 - clamp01(modeSV.get()) }));
  const record = useAnimatedStyle(() => {
    const mode = clamp01(modeSV.get());
    const rec = clamp01(recSV.get());
    if (reduceMotion) return { opacity: mode * (1 - rec), borderRadius: SHUTTER_DISC / 2, transform: [{ scale: 1 }] };
    return {
      opacity: mode,
      borderRadius: SHUTTER_DISC / 2 + (SQUARE_CORNER - SHUTTER_DISC / 2) * rec,
      transform: [{ scale: 1 - (1 - SQUARE_SCALE) * recSV.get() }],
    };
  }, [reduceMotion]);
  const square = useAnimatedStyle(
    () => ({ opacity: reduceMotion ? clamp01(modeSV.get()) * clamp01(recSV.get()) : 0 }),
    [reduceMotion],
  );
  return (
    <>
      <Animated.View style={[StyleSheet.absoluteFill, styles.round, { backgroundColor: photoFill }, photo]} />
      <Animated.View style={[StyleSheet.absoluteFill, { backgroundColor: recordFill }, record]} />
      <Animated.View style={[styles.square, { backgroundColor: recordFill }, square]} />
    </>
  );
}

function ProgressRing({ recSV, ringSV, ink }: Pick<ShutterProps, 'recSV' | 'ringSV'> & { ink: string }) {
  const shown = useAnimatedStyle(() => ({ opacity: clamp01(recSV.get()) }));
  const arc = useAnimatedProps(() => ({ strokeDashoffset: RING_LENGTH * (1 - clamp01(ringSV.get())) }));
  return (
    <Animated.View style={[styles.progress, shown]}>
      <Svg width={SHUTTER_SIZE} height={SHUTTER_SIZE} aria-hidden>
        <AnimatedCircle
          cx={SHUTTER_SIZE / 2}
          cy={SHUTTER_SIZE / 2}
          r={RING_RADIUS}
          stroke={ink}
          strokeWidth={SHUTTER_RING}
          fill="none"
          strokeDasharray={[RING_LENGTH, RING_LENGTH]}
          animatedProps={arc}
        />
      </Svg>
    </Animated.View>
  );
}

/** The button that takes a photo, or starts and stops a video. Its colour and shape show what a press does. */
export function Shutter({ atCap, onPress, accessibilityLabel, ringInk, ...look }: ShutterProps) {
  return (
    <View aria-disabled={atCap}>
      <PressScale
        hitSlop={16}
        onPress={onPress}
        accessibilityLabel={accessibilityLabel}
        style={[styles.ring, { borderColor: ringInk }]}
      >
        <View style={[styles.discs, atCap && { opacity: AT_CAP_OPACITY }]}>
          <ShutterDiscs {...look} />
        </View>
        <ProgressRing recSV={look.recSV} ringSV={look.ringSV} ink={look.recordFill} />
      </PressScale>
    </View>
  );
}

const styles = StyleSheet.create({
  ring: {
    width: SHUTTER_SIZE,
    height: SHUTTER_SIZE,
    borderRadius: SHUTTER_SIZE / 2,
    borderWidth: SHUTTER_RING,
    alignItems: 'center',
    justifyContent: 'center',
  },
  discs: { width: SHUTTER_DISC, height: SHUTTER_DISC },
  round: { borderRadius: SHUTTER_DISC / 2 },
  square: {
    position: 'absolute',
    left: (SHUTTER_DISC - SHUTTER_SQUARE) / 2,
    top: (SHUTTER_DISC - SHUTTER_SQUARE) / 2,
    width: SHUTTER_SQUARE,
    height: SHUTTER_SQUARE,
    borderRadius: SHUTTER_SQUARE_RADIUS,
  },
  // The progress ring lies on the button's border. It is rotated so that its arc starts at the top.
  progress: {
    position: 'absolute',
    left: -SHUTTER_RING,
    top: -SHUTTER_RING,
    transform: [{ rotate: '-90deg' }],
    pointerEvents: 'none',
  },
});
