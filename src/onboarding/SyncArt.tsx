import Svg, { Path, Rect } from 'react-native-svg';
import { PALETTE } from '../ui/colorThemes';

const SIZE = 260;

/** A drawing of the same tasks on a computer and on a phone. */
export function SyncArt() {
  return (
    <Svg width={SIZE} height={SIZE} viewBox={`0 0 ${SIZE} ${SIZE}`} fill="none" aria-hidden>
      <Rect x={18} y={72} width={224} height={170} rx={30} fill={PALETTE.sage} opacity={0.6} />
      <Rect x={40} y={100} width={132} height={86} rx={12} fill={PALETTE.cream} />
      <Path d="M97 186h18v18H97z" fill={PALETTE.cream} opacity={0.8} />
      <Rect x={76} y={202} width={60} height={9} rx={4.5} fill={PALETTE.cream} opacity={0.8} />
      <Rect x={152} y={132} width={56} height={94} rx={13} fill={PALETTE.cream} stroke={PALETTE.sage} strokeWidth={3} />
      <Path d="M164 152h30M164 164h19" stroke={PALETTE.sage} strokeWidth={5} strokeLinecap="round" />
      <Path
        d="M106 86C112 34 176 32 181 116m-11-12 11 13 11-14"
        stroke={PALETTE.terracotta}
        strokeWidth={3.5}
        strokeLinecap="round"
        strokeLinejoin="round"
      />
    </Svg>
  );
}
