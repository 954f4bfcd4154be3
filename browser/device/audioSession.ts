/** Who asks for a microphone or has one. */
const recording = new Set<object>();

/** Other audio plays on beside the app's sounds. Safari gives no microphone meanwhile, and takes away one that is open. */
export function setAudioCategory(): void {
  // Missing in the type library, and in many browsers.
  const { audioSession } = navigator as { audioSession?: { type: string } };
  if (audioSession) audioSession.type = recording.size ? 'play-and-record' : 'ambient';
}

export interface Microphone {
  track: MediaStreamTrack;
  stop(): void;
}

export async function openMicrophone(): Promise<Microphone> {
  const own = {};
  recording.add(own);
  setAudioCategory();
  const release = () => {
    recording.delete(own);
    setAudioCategory();
  };
  try {
    const stream = await navigator.mediaDevices.getUserMedia({ audio: true });
    const [track] = stream.getAudioTracks();
    return {
      track,
      stop: () => {
        track.stop();
        release();
      },
    };
  } catch (error) {
    release();
    throw error;
  }
}
