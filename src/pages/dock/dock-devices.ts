import type { NativeMicrophoneDevice } from '#contracts/capture/recording';
import { listMediaDevices } from '#page-services/media/list-media-devices';
import { getPageBridge, hasPageBridge } from '#page-services/page-bridge';
import { updateAppPreferences } from '#page-services/preferences/preferences-store';
import type { DockDeviceOption } from '#shared/dock-bar/devices/device-picker.tsx';
import type { Dock } from './dock-store';
import { quietly } from './quietly';

const defaultFirst = (one: NativeMicrophoneDevice, other: NativeMicrophoneDevice) =>
  Number(other.isDefault) - Number(one.isDefault) || one.label.localeCompare(other.label);

/** Lists the microphones for recordings. In the application, these come from the system's recorder. */
export async function loadMicrophoneDevices({ state }: Dock): Promise<DockDeviceOption[]> {
  if (!hasPageBridge()) return listMediaDevices('audioinput');
  if (!state.nativeCaptureCapabilities.sckMicrophoneAvailable) return [];
  const devices = await getPageBridge().getNativeMicrophoneDevices();
  return devices.sort(defaultFirst).map(({ id, label }) => ({ id, label }));
}

export const loadCameraDevices = (): Promise<DockDeviceOption[]> => listMediaDevices('videoinput');

/** Selects a microphone, or none. The last microphone is remembered. */
export function selectMicrophone(dock: Dock, selectedMicId: string | null): void {
  dock.update({ selectedMicId });
  if (selectedMicId !== null) void quietly(updateAppPreferences({ lastMicrophoneDeviceId: selectedMicId }));
}

/** Loads the features of the system's recorder. If this fails, the recorder counts as unavailable. */
async function loadCapabilities(dock: Dock): Promise<void> {
  const nativeCaptureCapabilities = await getPageBridge()
    .getNativeCaptureCapabilities()
    .catch(() => ({ sckAvailable: false, sckMicrophoneAvailable: false }));
  const nativeRecorderEnabled = nativeCaptureCapabilities.sckAvailable;
  dock.update({ nativeCaptureCapabilities, nativeRecorderEnabled, capabilitiesLoaded: true });
  if (!nativeCaptureCapabilities.sckMicrophoneAvailable) dock.update({ selectedMicId: null });
}

function listDevices(dock: Dock): void {
  loadMicrophoneDevices(dock).then(
    (prefetchedMicDevices) => dock.update({ prefetchedMicDevices }),
    (error) => console.error('Failed to load microphone devices:', error),
  );
  loadCameraDevices().then((prefetchedCameraDevices) => dock.update({ prefetchedCameraDevices }));
}

const defaultDevices = [
  {
    setting: 'microphoneEnabledByDefault',
    last: 'lastMicrophoneDeviceId',
    listed: 'prefetchedMicDevices',
    selected: 'selectedMicId',
  },
  {
    setting: 'cameraEnabledByDefault',
    last: 'lastCameraDeviceId',
    listed: 'prefetchedCameraDevices',
    selected: 'selectedCameraId',
  },
] as const;

/**
 * Selects a device that the user has enabled by default, once after the start and whenever that setting is enabled. Not
 * remembered, since the device may only replace an unplugged one.
 */
const chooseByDefault = (dock: Dock, { setting, last, listed, selected }: (typeof defaultDevices)[number]) => {
  let isDue = true;
  return dock.watch(
    (state) => [state.appPreferences?.[setting] ?? false, state[listed]],
    (isWanted, devices) => {
      if (!isWanted) isDue = true;
      else if (isDue && devices?.[0]) {
        isDue = false;
        const { id } = devices.find((device) => device.id === dock.state.appPreferences?.[last]) ?? devices[0];
        if (dock.state[selected] === null) dock.update({ [selected]: id });
      }
    },
  );
};

/** Loads the available devices and selects those that are enabled by default. */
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
    ...defaultDevices.map((device) => chooseByDefault(dock, device)),
  ];
}
