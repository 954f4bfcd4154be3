import { useTranslation } from 'react-i18next';
import { StyleSheet, View } from 'react-native';
import Animated, { type SharedValue, useAnimatedStyle } from 'react-native-reanimated';
import { clamp01 } from '../lib/rubberBand';
import { darkTheme } from '../ui/colorThemes';
import { mono } from '../ui/typography';
import { TOP_CONTROL_SIZE } from './cameraLayout';
import type { VisitState } from './cameraVisit';
import { GlassSurface } from './GlassSurface';
import { TakeTimer } from './TakeTimer';
import { useFollowing } from './useFollowing';
import type { VideoLimits } from './videoLimits';

const { mediaInk, mediaControl, mediaRecord } = darkTheme.colors;

/** How many attachments the task has, including the new photos and videos, and how many fit: "3 / 5". */
function CountText({ text, shown }: { text: string; shown: boolean }) {
  const shownSV = useFollowing(shown ? 1 : 0);
  const fade = useAnimatedStyle(() => ({ opacity: clamp01(shownSV.get()) }));
  return (
    <Animated.Text numberOfLines={1} style={[styles.countText, fade]}>
      {text}
    </Animated.Text>
  );
}

interface TakeStatusProps extends Pick<VisitState, 'take' | 'stopReason'> {
  count: string;
  isCounted: boolean;
  /** Whether videos can be recorded at all. */
  records: boolean;
  limits: VideoLimits;
  /** Receives how much of its limit the recording has used, 0 to 1. */
  ringSV: SharedValue<number>;
}

/** Shows the number of attachments, or the elapsed time while a video is recorded. */
export function TakeStatus({ take, stopReason, count, isCounted, records, limits, ringSV }: TakeStatusProps) {
  const { t } = useTranslation();
  const isTimed = !!take || !!stopReason;
  const showsCount = isCounted && !isTimed;
  return (
    <View style={styles.place}>
      <View style={styles.centred}>
        <GlassSurface fill={mediaControl} shown={showsCount} style={styles.count} aria-hidden={!showsCount}>
          <CountText text={count} shown={showsCount} />
        </GlassSurface>
      </View>
      {records && (
        <View style={styles.centred}>
          <TakeTimer
            recorder={take?.recorder ?? null}
            limits={limits}
            ringSV={ringSV}
            shown={isTimed}
            stopReason={stopReason}
            note={stopReason && t(stopReason === 'length' ? 'camera.limitLength' : 'camera.limitSize')}
            accessibilityLabelFor={(time) => t('camera.recording', { time })}
            fill={mediaControl}
            ink={mediaInk}
            dotFill={mediaRecord}
          />
        </View>
      )}
    </View>
  );
}

const styles = StyleSheet.create({
  place: { width: 160, height: TOP_CONTROL_SIZE, pointerEvents: 'none' },
  centred: { ...StyleSheet.absoluteFill, alignItems: 'center', justifyContent: 'center' },
  count: { height: 32, paddingHorizontal: 12, justifyContent: 'center' },
  countText: { ...mono(13, '600'), color: mediaInk },
});
