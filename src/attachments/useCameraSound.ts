import { useEffect, useRef } from 'react';
import i18n from '../i18n/i18n';
import { device } from '../platform/device';
import { restoreUiSoundCategory } from '../ui/sounds';
import { toast } from '../ui/toast';

/** Asks for the microphone when the user switches to video. After a refusal, says once that videos will be silent. */
export function useMicrophoneQuestion(): () => Promise<void> {
  const isShown = useRef(false);
  const hasTold = useRef(false);
  useEffect(() => {
    isShown.current = true;
    return () => {
      isShown.current = false;
    };
  }, []);
  return async () => {
    const microphone = device().camera?.microphone;
    const status = microphone?.status();
    if (status === 'granted') return;
    try {
      if (status === 'not-determined' && (await microphone?.request())) return;
    } catch {
      // The request failed, but nobody refused it: the next recording may still have sound.
      return;
    }
    if (hasTold.current || !isShown.current) return;
    hasTold.current = true;
    toast.info(i18n.t('camera.micDenied'));
  };
}

/** A camera with sound changes the app's audio session. This restores it when the camera closes. */
export function useSoundGivenBack(hasSound: boolean): void {
  const isTaken = useRef(false);
  useEffect(() => {
    if (hasSound) isTaken.current = true;
  }, [hasSound]);
  useEffect(
    () => () => {
      if (isTaken.current) void restoreUiSoundCategory();
    },
    [],
  );
}
