import { stopTracks } from '#page-services/media/stop-tracks';

const SOUND_TYPES = ['audio/mp4', 'audio/webm;codecs=opus', 'audio/webm'];
const CAMERA_TYPES = ['video/mp4;codecs=h264', 'video/mp4', 'video/webm;codecs=vp9', 'video/webm'];

/** Records the stream of one device, and closes the device afterwards. */
export interface TakeRecorder {
  /** Starts the recording. Returns false if the device was disconnected in the meantime. */
  start(): boolean;
  /** Ends the recording, even if it was never started. */
  stop(): void;
  /** Resolves after `stop`, or when the device is disconnected. Null if nothing was recorded. */
  recording: Promise<Blob | null>;
}

function createTakeRecorder(stream: MediaStream, types: readonly string[]): TakeRecorder {
  const mimeType = types.find((type) => MediaRecorder.isTypeSupported(type));
  const recorder = new MediaRecorder(stream, mimeType ? { mimeType } : {});
  const { promise: recording, resolve } = Promise.withResolvers<Blob | null>();
  const chunks: Blob[] = [];
  let hasStarted = false;
  const finish = () => {
    stopTracks(stream);
    resolve(chunks.length > 0 ? new Blob(chunks, { type: chunks[0]!.type || mimeType || types.at(-1)! }) : null);
  };
  recorder.ondataavailable = ({ data }) => data.size > 0 && chunks.push(data);
  recorder.onstop = finish;

  return {
    recording,
    start() {
      try {
        recorder.start();
        hasStarted = true;
      } catch (error) {
        console.warn('[voiceover] A recorder did not start:', error);
      }
      return hasStarted;
    },
    stop: () => (hasStarted ? recorder.stop() : finish()),
  };
}

async function openRecorder(constraints: MediaStreamConstraints, types: readonly string[]): Promise<TakeRecorder> {
  const stream = await navigator.mediaDevices.getUserMedia(constraints);
  try {
    return createTakeRecorder(stream, types);
  } catch (error) {
    stopTracks(stream);
    throw error;
  }
}

export function openMicrophone(deviceId: string | null): Promise<TakeRecorder> {
  const processing = { echoCancellation: true, noiseSuppression: true, autoGainControl: true };
  return openRecorder({ audio: { ...processing, ...(deviceId && { deviceId: { exact: deviceId } }) } }, SOUND_TYPES);
}

export const openCamera = (deviceId: string): Promise<TakeRecorder> =>
  openRecorder({ video: { deviceId: { exact: deviceId } } }, CAMERA_TYPES);
