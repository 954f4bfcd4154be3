import { useMemo, useState } from 'react';
import type { CameraController, CameraFacing } from '../platform/camera';
import { device as phone } from '../platform/device';
import { useAskedCameraPermission, useCameraDevice, useMicrophonePermission } from '../ui/useCamera';
import { lensFacts, zoomStops } from './lensZoom';
import { videoLimitsFor } from './videoLimits';

const PHOTO_RESOLUTION = { width: 3840, height: 2160 };
const PHOTO_QUALITY = 0.9;

const warn = (error: unknown) => console.warn('[CameraCaptureScreen] the camera cannot be asked for', error);

interface Options {
  facing: CameraFacing;
  isHd: boolean;
  /** Whether videos can be recorded at all. */
  records: boolean;
  /** While a video is recorded, a change of the microphone permission must not replace the camera's video output. */
  isRecording: boolean;
}

/** The chosen camera with its outputs. Only for devices that can take photos: `device().camera` must exist. */
export function useCameraKit({ facing, isHd, records, isRecording }: Options) {
  const { status: permission } = useAskedCameraPermission(warn);
  const back = useCameraDevice('back');
  const front = useCameraDevice('front');
  const camera = facing === 'back' ? back : front;
  const stops = useMemo(() => zoomStops(lensFacts(camera)), [camera]);
  const [controller, setController] = useState<CameraController | null>(null);

  const mayRecordSound = useMicrophonePermission() === 'granted';
  const [hasSound, setHasSound] = useState(mayRecordSound);
  if (hasSound !== mayRecordSound && !isRecording) setHasSound(mayRecordSound);

  const kit = phone().camera!;
  const limits = useMemo(() => videoLimitsFor(isHd ? 'hd' : 'standard'), [isHd]);
  const photoOutput = useMemo(
    () => kit.createPhotoOutput({ resolution: PHOTO_RESOLUTION, quality: PHOTO_QUALITY }),
    [kit],
  );
  const filmOutput = useMemo(() => {
    const { resolution, bitRate } = limits;
    return (records && kit.createFilmOutput?.({ resolution, bitRate, audio: hasSound })) || null;
  }, [kit, records, limits, hasSound]);
  const outputs = useMemo(() => (filmOutput ? [filmOutput, photoOutput] : [photoOutput]), [filmOutput, photoOutput]);

  return {
    ...{ permission, camera, stops, controller, setController, hasSound, limits, photoOutput, filmOutput, outputs },
    canFlip: !!back && !!front,
    isLive: permission === 'granted' && !!camera,
  };
}
