import Svg, { Circle, G, Line, Path } from 'react-native-svg';
import { PALETTE } from '../ui/colorThemes';
import type { SkyWeather } from './daySkyModel';

/** From the outer stripe to the inner one. */
const RAINBOW_COLORS = [PALETTE.terracotta, PALETTE.orange, PALETTE.gold, PALETTE.sage, PALETTE.periwinkle];
const BODY_RADIUS = 48;

/** The crescent is a disc from which an equal disc is cut out, whose centre lies this far away to the upper right. */
const SHADOW_AWAY = 30;
const SHADOW_ANGLE = (40 * Math.PI) / 180;

const CRESCENT = (() => {
  const [shadowX, shadowY] = [50 + SHADOW_AWAY * Math.cos(SHADOW_ANGLE), 50 - SHADOW_AWAY * Math.sin(SHADOW_ANGLE)];
  // The two circles intersect on the perpendicular bisector of the line between their centres.
  const half = Math.sqrt(BODY_RADIUS ** 2 - (SHADOW_AWAY / 2) ** 2);
  const [middleX, middleY] = [(50 + shadowX) / 2, (50 + shadowY) / 2];
  const [acrossX, acrossY] = [Math.sin(SHADOW_ANGLE) * half, Math.cos(SHADOW_ANGLE) * half];
  const from = `${middleX - acrossX} ${middleY - acrossY}`;
  const to = `${middleX + acrossX} ${middleY + acrossY}`;
  const arc = `${BODY_RADIUS} ${BODY_RADIUS} 0`;
  return `M${from}A${arc} 1 0 ${to}A${arc} 0 1 ${from}Z`;
})();

export function SunArt({ size }: { size: number }) {
  return (
    <Svg width={size} height={size} viewBox="0 0 100 100">
      <Circle cx={50} cy={50} r={BODY_RADIUS} fill={PALETTE.gold} />
    </Svg>
  );
}

export function MoonArt({ size }: { size: number }) {
  return (
    <Svg width={size} height={size} viewBox="0 0 100 100">
      <Path d={CRESCENT} fill={PALETTE.cream} />
    </Svg>
  );
}

/** A flat-bottomed cloud that fills its box: a bar with three puffs on it. */
function Cloud({ x, y, w, h }: SkyWeather['clouds'][number]) {
  const left = x - w / 2;
  const bottom = y + h / 2;
  const bar = h / 2;
  const puffs = [
    { at: 0.3, r: Math.min(h * 0.32, w * 0.2) },
    { at: 0.52, r: Math.min(h * 0.5, w * 0.28) },
    { at: 0.74, r: Math.min(h * 0.3, w * 0.18) },
  ];
  const rounded = bar / 2;
  return (
    <G fill={PALETTE.sage}>
      <Path
        d={`M${left + rounded} ${bottom}a${rounded} ${rounded} 0 0 1 0 ${-bar}H${left + w - rounded}a${rounded} ${rounded} 0 0 1 0 ${bar}Z`}
      />
      {puffs.map(({ at, r }) => (
        <Circle key={at} cx={left + at * w} cy={at === 0.52 ? bottom - h + r : bottom - bar} r={r} />
      ))}
    </G>
  );
}

export function RainSkyArt({ weather: { width, height, scale, clouds, rain } }: { weather: SkyWeather }) {
  return (
    <Svg width={width} height={height} viewBox={`0 0 ${width} ${height}`}>
      {rain.map(({ x, y, length }) => (
        <Line
          key={`${x} ${y}`}
          x1={x}
          y1={y}
          x2={x - 0.3 * length}
          y2={y + length}
          stroke={PALETTE.periwinkle}
          strokeWidth={Math.max(2 * scale, 1.5)}
          strokeLinecap="round"
        />
      ))}
      {clouds.map((cloud) => (
        <Cloud key={cloud.x} {...cloud} />
      ))}
    </Svg>
  );
}

export function RainbowSkyArt({ weather: { width, height, rainbow } }: { weather: SkyWeather }) {
  const { cx, cy, radius, stripe } = rainbow;
  // Both ends of the rainbow lie out of sight, a stripe's width below the horizon.
  const foot = height + stripe;
  return (
    <Svg width={width} height={height} viewBox={`0 0 ${width} ${height}`} fill="none">
      {RAINBOW_COLORS.map((color, index) => {
        const r = radius - (index + 0.5) * stripe;
        const half = Math.sqrt(Math.max(r ** 2 - (cy - foot) ** 2, 0));
        return (
          <Path
            key={color}
            d={`M${cx - half} ${foot}A${r} ${r} 0 0 1 ${cx + half} ${foot}`}
            stroke={color}
            strokeWidth={stripe + 0.3}
          />
        );
      })}
    </Svg>
  );
}
