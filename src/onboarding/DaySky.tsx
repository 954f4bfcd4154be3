import { type ComponentType, memo, useEffect, useMemo, useState } from 'react';
import { StatusBar, StyleSheet, View } from 'react-native';
import Animated, {
  type SharedValue,
  useAnimatedReaction,
  useAnimatedStyle,
  useSharedValue,
} from 'react-native-reanimated';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { scheduleOnRN } from 'react-native-worklets';
import { PALETTE } from '../ui/colorThemes';
import { MOVING } from '../ui/moving';
import { useReduceMotion } from '../ui/useReduceMotion';
import {
  nightAmount,
  SKY_BODY_SIZE,
  type SkyWeather,
  skyWeather,
  skyWheel,
  starsAmount,
  statusBarNight,
  WEATHER,
  weatherAmount,
  weatherLayerAmount,
  wheelDegrees,
} from './daySkyModel';
import { MoonArt, RainbowSkyArt, RainSkyArt, SunArt } from './skyArt';

/** [x, y, size]: the position in shares of the sky's width and height, the size in points. */
const STARS = [
  [0.07, 0.35, 3],
  [0.17, 0.78, 2],
  [0.28, 0.2, 2],
  [0.34, 0.62, 3],
  [0.67, 0.28, 2],
  [0.79, 0.7, 3],
  [0.92, 0.38, 2],
] as const;

type Depth = 'behind' | 'front';
type WeatherArt = ComponentType<{ weather: SkyWeather }>;
const ART: Record<Depth, Partial<Record<(typeof WEATHER)[number], WeatherArt>>> = {
  behind: { rainbow: RainbowSkyArt },
  front: { rain: RainSkyArt },
};

interface LayerProps {
  weatherDay: SharedValue<number>;
  day: number;
  Art: WeatherArt;
  weather: SkyWeather;
}

function WeatherLayer({ weatherDay, day, Art, weather }: LayerProps) {
  const presence = useAnimatedStyle(() => ({ opacity: weatherLayerAmount(weatherDay.get(), day) }));
  return (
    <Animated.View style={[StyleSheet.absoluteFill, presence]}>
      <Art weather={weather} />
    </Animated.View>
  );
}

function WeatherLayers({ depth, weatherDay, weather }: { depth: Depth } & Pick<LayerProps, 'weatherDay' | 'weather'>) {
  return WEATHER.map((kind, day) => {
    const Art = ART[depth][kind];
    return Art && <WeatherLayer key={kind} weatherDay={weatherDay} day={day} Art={Art} weather={weather} />;
  });
}

interface DaySkyProps {
  dayClock: SharedValue<number>;
  weatherDay: SharedValue<number>;
  /** The top edge of the panel behind which the sun sets. */
  horizon?: number;
}

/** The sky behind the demo. The day clock turns a wheel that carries the sun and the moon; each day has its weather. */
export const DaySky = memo(function DaySky({ dayClock, weatherDay, horizon }: DaySkyProps) {
  const { top } = useSafeAreaInsets();
  const reduceMotion = useReduceMotion();
  const [width, setWidth] = useState(0);
  const { wheel, weather } = useMemo(() => {
    const room = { width, top, horizon, size: SKY_BODY_SIZE };
    return { wheel: skyWheel(room), weather: skyWeather(room) };
  }, [width, top, horizon]);

  const night = useAnimatedStyle(() => ({ opacity: nightAmount(dayClock.get(), reduceMotion) }));
  const stars = useAnimatedStyle(() => ({
    opacity: reduceMotion ? 1 : starsAmount(nightAmount(dayClock.get(), false)),
  }));
  const front = useAnimatedStyle(() => ({ opacity: weatherAmount(nightAmount(dayClock.get(), reduceMotion)) }));
  const turn = useAnimatedStyle(() => ({
    transform: [{ rotate: `${reduceMotion ? 0 : wheelDegrees(dayClock.get())}deg` }],
  }));
  const sun = useAnimatedStyle(() => ({ opacity: reduceMotion ? 1 - nightAmount(dayClock.get(), true) : 1 }));
  const moon = useAnimatedStyle(() => ({ opacity: reduceMotion ? nightAmount(dayClock.get(), true) : 1 }));

  const band = { top, height: weather?.height ?? 0 };
  const rim = -SKY_BODY_SIZE / 2;
  return (
    <View style={StyleSheet.absoluteFill} onLayout={({ nativeEvent }) => setWidth(nativeEvent.layout.width)}>
      {weather && (
        <View style={[styles.band, band]}>
          <WeatherLayers depth="behind" weatherDay={weatherDay} weather={weather} />
        </View>
      )}
      <Animated.View style={[StyleSheet.absoluteFill, styles.night, night]}>
        {wheel && horizon !== undefined && (
          <Animated.View style={[styles.band, { top, height: horizon - top }, stars]}>
            {STARS.map(([x, y, size]) => (
              <View
                key={x}
                style={[
                  styles.star,
                  { width: size, height: size, borderRadius: size / 2, margin: -size / 2 },
                  { left: `${x * 100}%`, top: `${y * 100}%` },
                ]}
              />
            ))}
          </Animated.View>
        )}
      </Animated.View>
      {wheel && (
        <View style={[styles.band, { top: 0, height: horizon }]}>
          <Animated.View
            {...MOVING}
            style={[
              styles.wheel,
              {
                left: wheel.pivotX - wheel.radius,
                top: wheel.pivotY - wheel.radius,
                width: 2 * wheel.radius,
                height: 2 * wheel.radius,
              },
              turn,
            ]}
          >
            <Animated.View style={[styles.body, { left: wheel.radius + rim, top: rim }, sun]}>
              <SunArt size={SKY_BODY_SIZE} />
            </Animated.View>
            <Animated.View
              style={[
                styles.body,
                { left: wheel.radius + rim },
                reduceMotion ? { top: rim } : [{ bottom: rim }, styles.upsideDown],
                moon,
              ]}
            >
              <MoonArt size={SKY_BODY_SIZE} />
            </Animated.View>
          </Animated.View>
        </View>
      )}
      {weather && (
        <Animated.View style={[styles.band, band, front]}>
          <WeatherLayers depth="front" weatherDay={weatherDay} weather={weather} />
        </Animated.View>
      )}
    </View>
  );
});

/** Gives the status bar light text while the page shows the night. */
export function useNightStatusBar(
  dayClock: SharedValue<number>,
  shown: SharedValue<number>,
  reduceMotion: boolean,
): void {
  const [isNight, setNight] = useState(false);
  const wasNight = useSharedValue(false);
  useAnimatedReaction(
    () => nightAmount(dayClock.get(), reduceMotion) * shown.get(),
    (amount) => {
      const now = statusBarNight(amount, wasNight.get());
      if (now === wasNight.get()) return;
      wasNight.set(now);
      scheduleOnRN(setNight, now);
    },
  );
  useEffect(() => {
    const entry = StatusBar.pushStackEntry({ barStyle: isNight ? 'light-content' : 'dark-content' });
    return () => StatusBar.popStackEntry(entry);
  }, [isNight]);
}

const styles = StyleSheet.create({
  band: { position: 'absolute', left: 0, right: 0, overflow: 'hidden' },
  night: { backgroundColor: PALETTE.espresso },
  star: { position: 'absolute', backgroundColor: PALETTE.cream },
  wheel: { position: 'absolute' },
  body: { position: 'absolute', width: SKY_BODY_SIZE, height: SKY_BODY_SIZE },
  upsideDown: { transform: [{ rotate: '180deg' }] },
});
