import { useEffect, useState } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import Animated, {
  cancelAnimation,
  Easing,
  ReduceMotion,
  type SharedValue,
  useAnimatedStyle,
  withTiming,
} from 'react-native-reanimated';
import type { FilmRecorder } from '../platform/camera';
import { mono } from '../ui/typography';
import { GlassSurface } from './GlassSurface';
import { useFollowing } from './useFollowing';
import { takeProgress, takeTimerText, type VideoLimits } from './videoLimits';

const TAKE_READ_MS = 250;
/** Moves the progress ring evenly to its next value, which it reaches when the recorder is read again. */
const RING_STEP = { duration: TAKE_READ_MS, easing: Easing.linear, reduceMotion: ReduceMotion.Never };

interface Reading {
  seconds: number;
  bytes: number;
}

/** Null when the recorder gives no reading or has stopped. */
function readTake(recorder: FilmRecorder): Reading | null {
  try {
    const { recordedSeconds: seconds, recordedBytes: bytes } = recorder;
    return recorder.isRecording ? { seconds, bytes } : null;
  } catch {
    return null;
  }
}

type Limits = Pick<VideoLimits, 'maxDuration' | 'maxFileSize'>;

type Timed = Pick<TakeTimerProps, 'recorder' | 'limits' | 'ringSV' | 'shown' | 'stopReason'>;

/** Whole seconds of the current or last recording. Also moves the shutter's progress ring. */
function useTakeSeconds({ recorder, limits, ringSV, shown, stopReason }: Timed): number {
  const [seconds, setSeconds] = useState(0);
  // Resets when the shutter is pressed. Otherwise the last recording's time would show until the recorder starts.
  const isUnderWay = shown && !stopReason;
  useEffect(() => {
    if (!isUnderWay) return;
    setSeconds(0);
    cancelAnimation(ringSV);
    ringSV.set(0);
  }, [isUnderWay, ringSV]);
  useEffect(() => {
    if (!recorder) return;
    const timer = setInterval(() => {
      const reading = readTake(recorder);
      if (!reading) return;
      setSeconds(Math.floor(reading.seconds));
      ringSV.set(withTiming(takeProgress({ ...reading, leadMs: TAKE_READ_MS }, limits), RING_STEP));
    }, TAKE_READ_MS);
    return () => clearInterval(timer);
  }, [recorder, limits, ringSV]);
  return seconds;
}

interface TakeTimerProps {
  /** The running recorder; null before the recording has begun and after it has ended. */
  recorder: FilmRecorder | null;
  limits: Limits;
  ringSV: SharedValue<number>;
  shown: boolean;
  /** The limit that ended the last recording. */
  stopReason: 'length' | 'size' | null;
  note: string | null;
  accessibilityLabelFor(time: string): string;
  fill: string;
  ink: string;
  dotFill: string;
}

/** Shows the elapsed time of a recording and, for a moment after it, which limit ended it. */
export function TakeTimer(props: TakeTimerProps) {
  const { recorder, limits, shown, stopReason, note, ink } = props;
  const seconds = useTakeSeconds(props);
  const shownSV = useFollowing(shown ? 1 : 0);
  const fade = useAnimatedStyle(() => ({ opacity: shownSV.get() }));
  // The last reading came before the limit was reached, so the limit itself is shown.
  const time = takeTimerText(!recorder && stopReason === 'length' ? limits.maxDuration : seconds);
  return (
    <View
      style={styles.place}
      aria-hidden={!shown}
      accessible={shown}
      role="timer"
      aria-label={props.accessibilityLabelFor(time)}
    >
      <GlassSurface fill={props.fill} shown={shown} style={styles.capsule}>
        <Animated.View style={[styles.row, fade]} aria-hidden>
          <View style={[styles.dot, { backgroundColor: props.dotFill }]} />
          <Text numberOfLines={1} style={[styles.time, { color: ink }]}>
            {note ? `${time} · ${note}` : time}
          </Text>
        </Animated.View>
      </GlassSurface>
    </View>
  );
}

const styles = StyleSheet.create({
  place: { alignItems: 'center', pointerEvents: 'none' },
  capsule: { height: 32, paddingHorizontal: 12, justifyContent: 'center' },
  row: { flexDirection: 'row', alignItems: 'center', gap: 7 },
  dot: { width: 8, height: 8, borderRadius: 4 },
  time: mono(13, '600', { letterSpacing: 0.3 }),
});
