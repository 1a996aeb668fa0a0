import type { NativeMicrophoneDevice } from '#contracts/capture/recording';
import { listMediaDevices } from '#page-services/media/list-media-devices';
import { getPageBridge, hasPageBridge } from '#page-services/page-bridge';
import { updateAppPreferences } from '#page-services/preferences/preferences-store';
import type { DockDeviceOption } from '#shared/dock-bar/devices/device-picker.tsx';
import type { Dock } from './dock-store';
import { quietly } from './quietly';
import { selectCamera } from './recording/media/camera';

const defaultFirst = (one: NativeMicrophoneDevice, other: NativeMicrophoneDevice) =>
  Number(other.isDefault) - Number(one.isDefault) || one.label.localeCompare(other.label);

/** The microphones that a recording can use: in the application, those of the system's recorder. */
export async function loadMicrophoneDevices({ state }: Dock): Promise<DockDeviceOption[]> {
  if (!hasPageBridge()) return listMediaDevices('audioinput');
  if (!state.nativeCaptureCapabilities.sckMicrophoneAvailable) return [];
  const devices = await getPageBridge().getNativeMicrophoneDevices();
  return devices.sort(defaultFirst).map(({ id, label }) => ({ id, label }));
}

export const loadCameraDevices = (): Promise<DockDeviceOption[]> => listMediaDevices('videoinput');

export function selectMicrophone(dock: Dock, selectedMicId: string | null): void {
  dock.update({ selectedMicId });
  void quietly(updateAppPreferences({ lastMicrophoneDeviceId: selectedMicId }));
}

/** What the system's recorder can do. A main process that can't tell counts as having none. */
async function loadCapabilities(dock: Dock): Promise<void> {
  const nativeCaptureCapabilities = await getPageBridge()
    .getNativeCaptureCapabilities()
    .catch(() => ({ sckAvailable: false, sckMicrophoneAvailable: false }));
  const nativeRecorderEnabled = nativeCaptureCapabilities.sckAvailable;
  dock.update({ nativeCaptureCapabilities, nativeRecorderEnabled, capabilitiesLoaded: true });
  if (!nativeCaptureCapabilities.sckMicrophoneAvailable) selectMicrophone(dock, null);
}

function listDevices(dock: Dock): void {
  loadMicrophoneDevices(dock).then(
    (prefetchedMicDevices) => dock.update({ prefetchedMicDevices }),
    (error) => console.error('Failed to load microphone devices:', error),
  );
  loadCameraDevices().then((prefetchedCameraDevices) => dock.update({ prefetchedCameraDevices }));
}

/** Lists the devices, and chooses the remembered ones for a person who wants that. */
export function followDevices(dock: Dock): (() => void)[] {
  if (hasPageBridge()) loadCapabilities(dock);
  return [
    dock.watch(
      ({ capabilitiesLoaded, nativeCaptureCapabilities }) => [
        capabilitiesLoaded || !hasPageBridge(),
        nativeCaptureCapabilities.sckMicrophoneAvailable,
      ],
      (mayList, _hasMicrophones) => {
        if (mayList) listDevices(dock);
      },
    ),
    // Turning a device off also forgets the stored choice, so this doesn't turn it on again.
    dock.watch(
      ({ appPreferences, prefetchedMicDevices }) => [appPreferences, prefetchedMicDevices],
      (preferences, devices) => {
        if (dock.state.selectedMicId !== null || !preferences?.microphoneEnabledByDefault) return;
        const last = devices?.find(({ id }) => id === preferences.lastMicrophoneDeviceId);
        if (last) selectMicrophone(dock, last.id);
      },
    ),
    dock.watch(
      ({ appPreferences, prefetchedCameraDevices }) => [appPreferences, prefetchedCameraDevices],
      (preferences, devices) => {
        if (dock.state.selectedCameraId !== null || !preferences?.cameraEnabledByDefault) return;
        const last = devices?.find(({ id }) => id === preferences.lastCameraDeviceId);
        if (last) selectCamera(dock, last.id);
      },
    ),
  ];
}
