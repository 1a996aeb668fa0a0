import { listMediaDevices } from '#page-services/media/list-media-devices';
import { stopTracks } from '#page-services/media/stop-tracks';
import type { Editor } from '../../editor/editor';

/** Uses the microphone for a moment if necessary. Browsers hide the names of devices until the page has used one. */
async function unlockDeviceNames(): Promise<void> {
  const devices = await navigator.mediaDevices.enumerateDevices();
  if (devices.some(({ kind, label }) => kind === 'audioinput' && label.trim())) return;
  stopTracks(await navigator.mediaDevices.getUserMedia({ audio: true }));
}

const listDevices = async (kind: 'audioinput' | 'videoinput') =>
  (await listMediaDevices(kind)).map(({ id, label }) => ({ deviceId: id, label }));

/** Updates the lists of microphones and cameras for voiceovers. */
export async function refreshMediaDevices(editor: Editor): Promise<void> {
  editor.setView({ isEnumeratingDevices: true });
  await unlockDeviceNames().catch(() => {});
  const [microphones, cameras] = await Promise.all([listDevices('audioinput'), listDevices('videoinput')]);
  const selected = microphones.find(({ deviceId }) => deviceId === editor.getView().selectedMicrophoneId);
  editor.setView({
    microphones,
    cameras,
    selectedMicrophoneId: selected?.deviceId ?? null,
    isEnumeratingDevices: false,
  });
}
