import type { NativeMicrophoneDevice } from '#contracts/capture/recording';
import { listMediaDevices } from '#page-services/media/list-media-devices';
import { getPageBridge, hasPageBridge } from '#page-services/page-bridge';
import { updateAppPreferences } from '#page-services/preferences/preferences-store';
import type { DockDeviceOption } from '#shared/dock-bar/devices/device-picker.tsx';
import type { Dock } from './dock-store';
import { quietly } from './quietly';

const defaultFirst = (one: NativeMicrophoneDevice, other: NativeMicrophoneDevice) =>
  Number(other.isDefault) - Number(one.isDefault) || one.label.localeCompare(other.label);

/** Time until the microphones are listed again after a failure. Doubles with each further one. */
const RETRY_DELAY_MS = 1000;

async function listMicrophones({ state }: Dock): Promise<DockDeviceOption[]> {
  if (!hasPageBridge()) return listMediaDevices('audioinput');
  if (!state.nativeCaptureCapabilities.sckMicrophoneAvailable) return [];
  const devices = await getPageBridge().getNativeMicrophoneDevices();
  return devices.sort(defaultFirst).map(({ id, label }) => ({ id, label }));
}

/** Loads the microphones for recordings. In the application, these come from the system's recorder. */
export async function loadMicrophoneDevices(dock: Dock): Promise<DockDeviceOption[]> {
  const prefetchedMicDevices = await listMicrophones(dock);
  dock.update({ prefetchedMicDevices });
  return prefetchedMicDevices;
}

export async function loadCameraDevices(dock: Dock): Promise<DockDeviceOption[]> {
  const prefetchedCameraDevices = await listMediaDevices('videoinput');
  dock.update({ prefetchedCameraDevices });
  return prefetchedCameraDevices;
}

/** Selects a microphone, or none. The last microphone is remembered. */
export function selectMicrophone(dock: Dock, selectedMicId: string | null): void {
  dock.fields.isMicrophoneDecided = true;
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

/**
 * Lists the microphones and cameras if none are known yet. Tries again after a failure, since the first start of a
 * helper after an update can exceed its time limit. Returns a function that stops this.
 */
function listMissingDevices(dock: Dock): () => void {
  let isStopped = false;
  let retryTimer: ReturnType<typeof setTimeout> | undefined;
  async function findMicrophones(retryDelayMs: number): Promise<void> {
    try {
      await loadMicrophoneDevices(dock);
    } catch (error) {
      console.error('Failed to load microphone devices:', error);
      if (!isStopped) retryTimer = setTimeout(findMicrophones, retryDelayMs, 2 * retryDelayMs);
    }
  }
  if (!dock.state.prefetchedMicDevices?.length) void findMicrophones(RETRY_DELAY_MS);
  if (!dock.state.prefetchedCameraDevices?.length) void loadCameraDevices(dock);
  return () => {
    isStopped = true;
    clearTimeout(retryTimer);
  };
}

const defaultDevices = [
  {
    setting: 'microphoneEnabledByDefault',
    last: 'lastMicrophoneDeviceId',
    listed: 'prefetchedMicDevices',
    selected: 'selectedMicId',
    isDecided: 'isMicrophoneDecided',
  },
  {
    setting: 'cameraEnabledByDefault',
    last: 'lastCameraDeviceId',
    listed: 'prefetchedCameraDevices',
    selected: 'selectedCameraId',
    isDecided: 'isCameraDecided',
  },
] as const;

/**
 * Selects a device that the user has enabled by default, once after the start and whenever that setting is enabled. Not
 * remembered, since the device may only replace an unplugged one.
 */
const chooseByDefault = (dock: Dock, { setting, last, listed, selected, isDecided }: (typeof defaultDevices)[number]) =>
  dock.watch(
    (state) => [state.appPreferences?.[setting], state[listed]],
    (isWanted, devices) => {
      if (isWanted === false) dock.fields[isDecided] = false;
      if (!isWanted || dock.fields[isDecided] || !devices?.[0]) return;
      dock.fields[isDecided] = true;
      const { id } = devices.find((device) => device.id === dock.state.appPreferences?.[last]) ?? devices[0];
      if (dock.state[selected] === null) dock.update({ [selected]: id });
    },
  );

/** Whether a microphone is enabled by default, but can't be selected yet, because the system hasn't listed any. */
export const isMicrophoneAwaited = ({ state, fields }: Dock): boolean =>
  state.appPreferences?.microphoneEnabledByDefault === true &&
  !fields.isMicrophoneDecided &&
  state.prefetchedMicDevices === null;

/** Loads the available devices and selects those that are enabled by default. */
export function followDevices(dock: Dock): (() => void)[] {
  if (hasPageBridge()) loadCapabilities(dock);
  return [
    dock.watch(
      ({ capabilitiesLoaded, dockOnScreen }) => [capabilitiesLoaded || !hasPageBridge(), dockOnScreen],
      (mayList, _isShown) => {
        if (mayList) return listMissingDevices(dock);
      },
    ),
    ...defaultDevices.map((device) => chooseByDefault(dock, device)),
  ];
}
