/*
 * Gathers what the dock needs to offer cameras and microphones: two device lists and a loudness
 * meter for the chosen microphone. The caller's own values pass through in the returned object,
 * beside the lists and the meter. The lists start out empty and fill when `listCameras` or
 * `listMicrophones` is called, while the meter follows `selectedMicId` without waiting for a
 * picker.
 */
import type { DockDeviceOption } from './device-picker';
import { useDeviceList } from './use-device-list';
import { useMicrophoneLevel } from './use-microphone-level';

export interface DockDevices {
  /** ID of the chosen camera, or null for none. */
  selectedCameraId: string | null;
  onSelectedCameraIdChange: (id: string | null) => void;
  selectedMicId: string | null;
  onSelectedMicIdChange: (id: string | null) => void;
  microphoneSupported: boolean;
  loadCameraDevices: () => Promise<DockDeviceOption[]>;
  loadMicrophoneDevices: () => Promise<DockDeviceOption[]>;
  /** Cameras to show while `loadCameraDevices` is running. */
  prefetchedCameraDevices?: DockDeviceOption[] | null;
  prefetchedMicDevices?: DockDeviceOption[] | null;
  onCameraPickerOpen?: () => void;
  microphoneMeterEnabled?: boolean;
}

export type DockDeviceChoice = ReturnType<typeof useDockDevices>;

/** Returns the available devices and the loudness of the chosen microphone. */
export function useDockDevices(devices: DockDevices, isStarting: boolean) {
  const { selectedMicId, prefetchedMicDevices, microphoneSupported, microphoneMeterEnabled = true } = devices;
  const cameras = useDeviceList({
    load: devices.loadCameraDevices,
    prefetched: devices.prefetchedCameraDevices,
    failureMessage: 'Failed to load camera devices:',
  });
  const microphones = useDeviceList({
    load: devices.loadMicrophoneDevices,
    prefetched: prefetchedMicDevices,
    failureMessage: 'Failed to load microphone devices:',
  });

  // Freshly loaded devices come first, so `find` prefers their label to a prefetched one. Until
  // the microphones are first listed, only the prefetched ones can supply the label.
  const known = [...microphones.devices, ...(prefetchedMicDevices ?? [])];
  const { level, stop } = useMicrophoneLevel({
    deviceId: selectedMicId,
    label: known.find(({ id }) => id === selectedMicId)?.label,
    isEnabled: microphoneMeterEnabled && microphoneSupported && !isStarting,
  });

  return {
    ...devices,
    cameras,
    microphones,
    microphoneLevel: level,
    stopMeasuring: stop,
    // Neither function waits for the list. `refresh` catches a failed load itself, so the promise
    // can be dropped here.
    listCameras: () => {
      devices.onCameraPickerOpen?.();
      cameras.refresh();
    },
    listMicrophones: () => void microphones.refresh(),
  };
}
