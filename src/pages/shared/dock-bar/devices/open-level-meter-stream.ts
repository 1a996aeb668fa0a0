import { stopTracks } from '#page-services/media/stop-tracks';
import { hasPageBridge, offeredBridge } from '#page-services/page-bridge';
import { findDeviceByLabel } from './find-device-by-label';

/** Opens a microphone without automatic gain and other processing, which would distort the measured level. */
const openInput = (deviceId?: string) =>
  navigator.mediaDevices.getUserMedia({
    audio: {
      autoGainControl: false,
      echoCancellation: false,
      noiseSuppression: false,
      ...(deviceId && { deviceId: { exact: deviceId } }),
    },
  });

/**
 * Opens a microphone to measure its level. In the application, the device is found by its name, because the browser
 * doesn't know the system's device IDs. Falls back to the default microphone.
 */
export async function openLevelMeterStream(id: string, label: string | undefined): Promise<MediaStream> {
  if (!hasPageBridge()) return openInput(id);
  if (!(await offeredBridge().ensureMicrophoneAccess?.())) throw new Error('Microphone access is unavailable.');

  const defaultInput = await openInput();
  try {
    const devices = await navigator.mediaDevices.enumerateDevices();
    const inputs = devices.filter(({ kind }) => kind === 'audioinput');
    const wanted = findDeviceByLabel(inputs, label ?? '');
    if (!wanted || wanted.deviceId === defaultInput.getAudioTracks()[0]?.getSettings().deviceId) return defaultInput;
    stopTracks(defaultInput);
    return await openInput(wanted.deviceId);
  } catch (error) {
    stopTracks(defaultInput);
    throw error;
  }
}
