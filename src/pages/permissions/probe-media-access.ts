import { stopTracks } from '#page-services/media/stop-tracks';

export type MediaKind = 'microphone' | 'camera';

/**
 * Opens the device for a moment, which proves access even while the system's own status is stale. Undefined when that
 * fails for another reason than a refusal, such as a missing camera.
 */
export async function probeMediaAccess(kind: MediaKind): Promise<'granted' | 'denied' | undefined> {
  try {
    stopTracks(await navigator.mediaDevices.getUserMedia({ audio: kind === 'microphone', video: kind === 'camera' }));
    return 'granted';
  } catch (error) {
    return ['NotAllowedError', 'SecurityError'].includes(Object(error).name) ? 'denied' : undefined;
  }
}
