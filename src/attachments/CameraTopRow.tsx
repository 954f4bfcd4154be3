import type { ReactNode } from 'react';
import { useTranslation } from 'react-i18next';
import { StyleSheet, Text, View } from 'react-native';
import Animated, { type SharedValue, useAnimatedStyle } from 'react-native-reanimated';
import { clamp01 } from '../lib/rubberBand';
import { darkTheme } from '../ui/colorThemes';
import { hapticImpact } from '../ui/haptics';
import { CrossIcon, Drawing } from '../ui/icons';
import { sans } from '../ui/typography';
import { TOP_CONTROL_SIZE } from './cameraLayout';
import { GlassButton } from './GlassButton';
import { useFollowing } from './useFollowing';

const { mediaInk, mediaControl, accent, onAccent } = darkTheme.colors;

export function CloseButton({ onPress }: { onPress(): void }) {
  const { t } = useTranslation();
  return (
    <GlassButton
      hitSlop={8}
      accessibilityLabel={t('camera.close')}
      fill={mediaControl}
      style={styles.control}
      onPress={onPress}
    >
      <CrossIcon size={30} color={mediaInk} />
    </GlassButton>
  );
}

interface SwitchProps {
  isOn: boolean;
  /** Whether the switch is shown, can be pressed and is read out by screen readers. */
  isActive: boolean;
  label: string;
  off: ReactNode;
  on: ReactNode;
  /** 1 while the switch is on. */
  litSV: SharedValue<number>;
  /** Fades the icon out in the camera mode that does not use this switch. */
  fade: ReturnType<typeof useAnimatedStyle>;
  onToggle(): void;
}

/** A round on/off button with an icon for each state. */
function GlassSwitch({ isOn, isActive, label, off, on, litSV, fade, onToggle }: SwitchProps) {
  const unlitStyle = useAnimatedStyle(() => ({ opacity: 1 - litSV.get() }));
  const litStyle = useAnimatedStyle(() => ({ opacity: litSV.get() }));
  return (
    <View style={[styles.place, !isActive && styles.untouchable]} aria-hidden={!isActive}>
      <GlassButton
        accessibilityRole="switch"
        accessibilityState={{ checked: isOn }}
        accessibilityLabel={label}
        hitSlop={8}
        fill={mediaControl}
        tint={isOn ? accent : null}
        shown={isActive}
        style={styles.control}
        onPress={() => {
          hapticImpact('light');
          onToggle();
        }}
      >
        <Animated.View style={[styles.glyph, fade]}>
          <Animated.View style={[styles.glyph, unlitStyle]}>{off}</Animated.View>
          <Animated.View style={[styles.glyph, litStyle]}>{on}</Animated.View>
        </Animated.View>
      </GlassButton>
    </View>
  );
}

const FLASH = 'M13 2 4 14h6l-1 8 9-12h-6l1-8Z';
const FLASH_SHAPES = { on: { line: FLASH, fill: FLASH, width: 2 }, off: { line: `${FLASH}M3 3 21 21`, width: 2 } };

const FlashIcon = ({ on = false, color }: { on?: boolean; color: string }) => (
  <Drawing shape={FLASH_SHAPES[on ? 'on' : 'off']} size={20} color={color} />
);

interface ModeSwitchProps {
  isOn: boolean;
  isActive: boolean;
  /** 0 for photos, 1 for videos. */
  modeSV: SharedValue<number>;
  onToggle(): void;
}

export function FlashSwitch({ modeSV, ...props }: ModeSwitchProps) {
  const { t } = useTranslation();
  const flashLitSV = useFollowing(props.isOn ? 1 : 0);
  const fade = useAnimatedStyle(() => ({ opacity: 1 - clamp01(modeSV.get()) }));
  return (
    <GlassSwitch
      {...props}
      label={t(props.isOn ? 'camera.flashOn' : 'camera.flashOff')}
      off={<FlashIcon color={mediaInk} />}
      on={<FlashIcon on color={onAccent} />}
      litSV={flashLitSV}
      fade={fade}
    />
  );
}

export function HdSwitch({ modeSV, recSV, ...props }: ModeSwitchProps & { recSV: SharedValue<number> }) {
  const { t } = useTranslation();
  const hdLitSV = useFollowing(props.isOn ? 1 : 0);
  const fade = useAnimatedStyle(() => ({ opacity: clamp01(modeSV.get()) * (1 - clamp01(recSV.get())) }));
  return (
    <GlassSwitch
      {...props}
      label={t(props.isOn ? 'camera.hdOn' : 'camera.hdOff')}
      off={<Text style={[styles.hd, { color: mediaInk }]}>{t('camera.hd')}</Text>}
      on={<Text style={[styles.hd, { color: onAccent }]}>{t('camera.hd')}</Text>}
      litSV={hdLitSV}
      fade={fade}
    />
  );
}

const styles = StyleSheet.create({
  control: { width: TOP_CONTROL_SIZE, height: TOP_CONTROL_SIZE, alignItems: 'center', justifyContent: 'center' },
  place: { position: 'absolute', right: 0, top: 0 },
  untouchable: { pointerEvents: 'none' },
  glyph: { ...StyleSheet.absoluteFill, alignItems: 'center', justifyContent: 'center' },
  hd: sans(14, '700'),
});
