import { useRoute } from '@react-navigation/native';
import { useEffect, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { useSafeAreaFrame, useSafeAreaInsets } from 'react-native-safe-area-context';
import { darkTheme } from '../ui/colorThemes';
import { type CameraBox, CameraCapture } from './CameraCapture';
import type { CameraTarget } from './cameraHandOver';
import { CameraVisit } from './cameraVisit';

const isSameBox = (a: CameraBox, b: CameraBox) =>
  a.width === b.width && a.height === b.height && a.top === b.top && a.bottom === b.bottom;

/** The camera screen's size and insets. Null until the size is known, so that the camera is set up only once. */
function useBox(): CameraBox | null {
  const { width, height } = useSafeAreaFrame();
  const { top, bottom } = useSafeAreaInsets();
  const [box, setBox] = useState<CameraBox | null>(null);
  const now = { width, height, top, bottom };
  if (width > 0 && height > 0 && !(box && isSameBox(box, now))) setBox(now);
  return box;
}

/** Takes photos and videos for a task, a draft or a note. */
export default function CameraCaptureScreen() {
  const { target } = useRoute().params as { target: CameraTarget };
  const box = useBox();
  const [visit] = useState(() => new CameraVisit(target));
  useEffect(() => {
    visit.open();
    return visit.close;
  }, [visit]);
  return <View style={styles.screen}>{box && <CameraCapture target={target} visit={visit} box={box} />}</View>;
}

const styles = StyleSheet.create({ screen: { flex: 1, backgroundColor: darkTheme.colors.mediaBackdrop } });
