import type { MediaPermission, MediaPermissionStatus } from '../../../src/platform/camera';
import { openMicrophone } from '../audioSession';
import { Listeners } from '../listeners';

const STATUS: Record<PermissionState, MediaPermissionStatus> = {
  prompt: 'not-determined',
  granted: 'granted',
  denied: 'denied',
};

const tryOut = {
  camera: async () => {
    const stream = await navigator.mediaDevices.getUserMedia({ video: true });
    for (const track of stream.getTracks()) track.stop();
  },
  microphone: async () => (await openMicrophone()).stop(),
};

/** The browser takes a moment to report the permission. Until then, the status is "not-determined". */
export function createMediaPermission(name: 'camera' | 'microphone'): MediaPermission {
  const changes = new Listeners();
  // Pages from an insecure address have no media devices at all.
  let status: MediaPermissionStatus = navigator.mediaDevices ? 'not-determined' : 'restricted';
  let browserAnswer: PermissionStatus | null = null;
  /** The user closed the browser's question without an answer, and can be asked again. */
  let isOpenQuestion = false;
  const learn = (next: MediaPermissionStatus) => {
    if (status === 'restricted' || status === next) return;
    status = next;
    changes.tell();
  };

  navigator.permissions
    ?.query({ name: name as PermissionName })
    .then((answer) => {
      browserAnswer = answer;
      learn(STATUS[answer.state]);
      answer.onchange = () => learn(STATUS[answer.state]);
    })
    .catch(() => {
      // Some browsers cannot report this permission. The app's first request then shows whether it is granted.
    });

  return {
    status: () => status,
    onChange: (callback) => {
      // Another screen has begun to listen, so the user may be asked again.
      if (isOpenQuestion) status = 'not-determined';
      isOpenQuestion = false;
      return changes.add(callback);
    },
    request: async () => {
      if (status === 'restricted') return false;
      try {
        await tryOut[name]();
        learn('granted');
        return true;
      } catch (error) {
        // Other failures, such as a missing camera, do not mean that the user has refused.
        if ((error as Error).name === 'NotAllowedError') {
          isOpenQuestion = browserAnswer?.state === 'prompt';
          learn('denied');
        }
        return false;
      }
    },
  };
}
