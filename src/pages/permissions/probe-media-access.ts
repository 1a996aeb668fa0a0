import { stopTracks } from '#page-services/media/stop-tracks';

export type MediaKind = 'microphone' | 'camera';

/**
 * Opens a device for a moment to check the access, since the system's status may be outdated. Returns undefined if this
 * fails for another reason, such as a missing camera.
 */
export async function probeMediaAccess(kind: MediaKind): Promise<'granted' | 'denied' | undefined> {
  try {
    stopTracks(await navigator.mediaDevices.getUserMedia({ audio: kind === 'microphone', video: kind === 'camera' }));
    return 'granted';
  } catch (error) {
    return ['NotAllowedError', 'SecurityError'].includes(Object(error).name) ? 'denied' : undefined;
  }
}
