import { memo, useEffect, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { StyleSheet, Text } from 'react-native';
import Animated, { useAnimatedStyle, useSharedValue, withSpring, withTiming } from 'react-native-reanimated';
import type { CameraController, ZoomGesture } from '../platform/camera';
import { darkTheme } from '../ui/colorThemes';
import { SHORT_FADE, SPRING_SETTLE } from '../ui/motion';
import { FONTS, TABULAR } from '../ui/typography';
import { useReduceMotion } from '../ui/useReduceMotion';
import { useStableHandlers } from '../ui/useStableHandlers';
import { LENS_DISC, LENS_GAP, LENS_PAD, LENS_PILL_HEIGHT, lensDiscX, lensPillWidth } from './cameraLayout';
import { GlassSurface } from './GlassSurface';
import { type ZoomStops, zoomLabel, zoomSpoken } from './lensZoom';
import { PressScale } from './PressScale';
import { useLensZoom } from './useLensZoom';

const { mediaInk, mediaPill } = darkTheme.colors;
const DISC_SLOP = { top: LENS_PAD + 4, bottom: LENS_PAD + 4, left: LENS_GAP / 2, right: LENS_GAP / 2 };

interface LensDiscProps {
  index: number;
  label: string;
  spoken: string;
  selected: boolean;
  ink: string;
  onPick(index: number): void;
}

const LensDisc = memo(function LensDisc({ index, label, spoken, selected, ink, onPick }: LensDiscProps) {
  return (
    <PressScale
      onPress={() => onPick(index)}
      hitSlop={DISC_SLOP}
      accessibilityLabel={spoken}
      accessibilityState={{ selected }}
      style={styles.disc}
    >
      <Text
        numberOfLines={1}
        allowFontScaling={false}
        style={[styles.label, { color: ink, fontSize: selected ? 13 : 12 }]}
      >
        {label}
      </Text>
    </PressScale>
  );
});

/** Moves the highlight to the selected zoom stop with a spring, or fades it in there when motion is reduced. */
function useHighlight(index: number) {
  const reducesMotion = useReduceMotion();
  const highlightX = useSharedValue(lensDiscX(index));
  const highlightOn = useSharedValue(1);
  const shown = useRef(index);
  useEffect(() => {
    if (shown.current === index) return;
    shown.current = index;
    if (!reducesMotion) {
      highlightX.set(withSpring(lensDiscX(index), SPRING_SETTLE));
      return;
    }
    highlightX.set(lensDiscX(index));
    highlightOn.set(0);
    highlightOn.set(withTiming(1, SHORT_FADE));
  }, [index, reducesMotion, highlightX, highlightOn]);
  return useAnimatedStyle(() => ({ opacity: highlightOn.get(), transform: [{ translateX: highlightX.get() }] }));
}

interface LensPillProps {
  lens: ZoomStops;
  controller: CameraController | null;
  zoomGesture: ZoomGesture | null;
}

function ZoomDiscs(props: LensPillProps) {
  const { stops } = props.lens;
  const { t } = useTranslation();
  const { shown, selected, pick } = useLensZoom(props);
  const highlight = useHighlight(selected);
  const { onPick } = useStableHandlers({ onPick: pick });
  return (
    <GlassSurface fill={mediaPill} style={[styles.pill, { width: lensPillWidth(stops.length) }]}>
      <Animated.View style={[styles.highlight, highlight]} />
      {stops.map(({ raw, display }, index) => {
        const zoom = index === selected ? shown : display;
        return (
          <LensDisc
            key={raw}
            index={index}
            label={zoomLabel(zoom, index === selected)}
            spoken={t('camera.zoomTo', { factor: zoomSpoken(zoom) })}
            selected={index === selected}
            ink={mediaInk}
            onPick={onPick}
          />
        );
      })}
    </GlassSurface>
  );
}

/** A disc for each zoom stop. The selected disc shows the current zoom, even when that lies between two stops. */
export const LensPill = memo(function LensPill(props: LensPillProps) {
  const { controller, lens } = props;
  const [camera, setCamera] = useState({ controller, mainIndex: lens.mainIndex, run: 0 });
  // A restarted camera is back at 1×. The new key mounts the discs anew, so that they show 1× as well.
  if (camera.controller !== controller || camera.mainIndex !== lens.mainIndex) {
    setCamera({ controller, mainIndex: lens.mainIndex, run: camera.run + 1 });
  }
  return <ZoomDiscs key={camera.run} {...props} />;
});

const styles = StyleSheet.create({
  pill: {
    height: LENS_PILL_HEIGHT,
    paddingHorizontal: LENS_PAD,
    flexDirection: 'row',
    alignItems: 'center',
    gap: LENS_GAP,
  },
  highlight: {
    position: 'absolute',
    top: LENS_PAD,
    left: 0,
    width: LENS_DISC,
    height: LENS_DISC,
    borderRadius: LENS_DISC / 2,
    backgroundColor: mediaPill,
    pointerEvents: 'none',
  },
  disc: { width: LENS_DISC, height: LENS_DISC, alignItems: 'center', justifyContent: 'center' },
  label: { fontFamily: FONTS.sans.semibold, ...TABULAR },
});
