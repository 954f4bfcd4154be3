import { useCallback, useSyncExternalStore } from 'react';
import type { CameraDevice, CameraFacing, MediaPermission, MediaPermissionStatus } from '../platform/camera';
import { device } from '../platform/device';

const NOTHING = { remove: () => {} };

function usePermission(permission: MediaPermission | undefined): MediaPermissionStatus {
  const subscribe = useCallback(
    (onChange: () => void) => {
      const subscription = permission?.onChange(onChange) ?? NOTHING;
      return () => subscription.remove();
    },
    [permission],
  );
  return useSyncExternalStore(subscribe, () => permission?.status() ?? 'restricted');
}

/** Ask with `device().camera?.permission.request()`. A device without a camera kit counts as "restricted". */
export const useCameraPermission = () => usePermission(device().camera?.permission);

export const useMicrophonePermission = () => usePermission(device().camera?.microphone);

function subscribeToDevices(onChange: () => void): () => void {
  const subscription = device().camera?.onDevicesChange(onChange) ?? NOTHING;
  return () => subscription.remove();
}

/** Null when there is no camera on that side, or none may be used yet. */
export function useCameraDevice(facing: CameraFacing): CameraDevice | null {
  return useSyncExternalStore(subscribeToDevices, () => device().camera?.find(facing) ?? null);
}
