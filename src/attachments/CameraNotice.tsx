import { useTranslation } from 'react-i18next';
import { ActivityIndicator, StyleSheet, Text, View } from 'react-native';
import type { MediaPermissionStatus } from '../platform/camera';
import { device } from '../platform/device';
import { darkTheme } from '../ui/colorThemes';
import { hapticImpact } from '../ui/haptics';
import { CameraIcon } from '../ui/icons';
import { sans } from '../ui/typography';
import { PressScale } from './PressScale';

const { mediaInk, mediaInkDim, accent, onAccent } = darkTheme.colors;

function openSettings(): void {
  hapticImpact('light');
  device()
    .links.openSettings()
    .catch((error) => console.warn('[CameraCaptureScreen] the settings did not open', error));
}

/** Shown in place of the preview while the camera is starting, or when the user has not allowed it. */
export function CameraNotice({ permission }: { permission: MediaPermissionStatus }) {
  const { t } = useTranslation();
  if (permission !== 'denied' && permission !== 'restricted') {
    return (
      <View style={styles.notice}>
        <ActivityIndicator color={mediaInkDim} />
        <Text style={styles.text}>{t('camera.preparing')}</Text>
      </View>
    );
  }
  return (
    <View style={styles.notice}>
      <CameraIcon size={32} color={mediaInk} />
      <Text role="heading" aria-level={2} style={styles.title}>
        {t('camera.permTitle')}
      </Text>
      <Text style={styles.text}>{t('camera.permMessage')}</Text>
      <PressScale confirm onPress={openSettings} style={styles.button}>
        <Text style={styles.buttonText}>{t('camera.openSettings')}</Text>
      </PressScale>
    </View>
  );
}

const styles = StyleSheet.create({
  notice: { flex: 1, alignItems: 'center', justifyContent: 'center', gap: 12, paddingHorizontal: 32 },
  title: { ...sans(18, '600'), color: mediaInk, textAlign: 'center' },
  text: { ...sans(15), color: mediaInkDim, textAlign: 'center' },
  button: { marginTop: 8, paddingHorizontal: 22, paddingVertical: 12, borderRadius: 999, backgroundColor: accent },
  buttonText: { ...sans(16, '600'), color: onAccent },
});
