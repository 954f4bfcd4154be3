import { useEffect, useRef } from 'react';
import i18n from '../i18n/i18n';
import { device } from '../platform/device';
import { restoreUiSoundCategory } from '../ui/sounds';
import { toast } from '../ui/toast';

/** Asks for the microphone when the user turns to videos, and tells once that they will be silent. */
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
      // Nobody said no: the next recording may have sound.
      return;
    }
    if (hasTold.current || !isShown.current) return;
    hasTold.current = true;
    toast.info(i18n.t('camera.micDenied'));
  };
}

/** A camera with sound takes the app's audio over, and has to give it back. */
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
