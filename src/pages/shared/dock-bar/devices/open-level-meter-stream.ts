import { stopTracks } from '#page-services/media/stop-tracks';
import { hasPageBridge, offeredBridge } from '#page-services/page-bridge';
import { findDeviceByLabel } from './find-device-by-label';

/** Without whatever evens the sound out: it would even out the level, too. */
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
 * Opens a microphone to measure it. In the application its id is the system's, which the page doesn't know, so the
 * page's own device is found by its name; without one, the default microphone stands in.
 */
export async function openLevelMeterStream(id: string, label: string | undefined): Promise<MediaStream> {
  if (!hasPageBridge()) return openInput(id);
  if (!(await offeredBridge().ensureMicrophoneAccess?.())) throw new Error('Microphone access is unavailable.');

  const standIn = await openInput();
  try {
    const devices = await navigator.mediaDevices.enumerateDevices();
    const inputs = devices.filter(({ kind }) => kind === 'audioinput');
    const wanted = findDeviceByLabel(inputs, label ?? '');
    if (!wanted || wanted.deviceId === standIn.getAudioTracks()[0]?.getSettings().deviceId) return standIn;
    stopTracks(standIn);
    return await openInput(wanted.deviceId);
  } catch (error) {
    stopTracks(standIn);
    throw error;
  }
}
