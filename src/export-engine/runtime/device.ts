import { isFiniteNumber } from '#render-model/base/numbers';

type DeviceTier = 'low' | 'middle' | 'high';

interface Device {
  hardwareConcurrency: number | null;
  deviceMemoryGiB: number | null;
}

/** Describes the machine, or returns null if the platform doesn't allow it. */
export function describeDevice(): Device | null {
  if (typeof navigator === 'undefined') return null;
  const { hardwareConcurrency, deviceMemory } = navigator as Navigator & { deviceMemory?: number };
  return {
    hardwareConcurrency: isFiniteNumber(hardwareConcurrency) ? hardwareConcurrency : null,
    deviceMemoryGiB: isFiniteNumber(deviceMemory) ? deviceMemory : null,
  };
}

export function getDeviceTier(): DeviceTier {
  const device = describeDevice();
  const cores = Math.floor(device?.hardwareConcurrency ?? 1);
  const memory = device?.deviceMemoryGiB ?? Number.POSITIVE_INFINITY;
  if (cores <= 4 || memory <= 4) return 'low';
  return cores >= 10 && memory >= 12 ? 'high' : 'middle';
}

/** Whether the machine is fast enough for background work while a person edits. */
export function allowsBackgroundWork(): boolean {
  const device = describeDevice();
  return device !== null && (device.hardwareConcurrency || 4) >= 4 && (device.deviceMemoryGiB ?? 4) >= 4;
}
