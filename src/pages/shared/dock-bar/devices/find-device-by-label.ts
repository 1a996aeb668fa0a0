/** Normalises a device name, since the system and the browser name devices slightly differently. */
const normalizeDeviceLabel = (label: string): string =>
  label
    .normalize('NFKC')
    .toLowerCase()
    .replaceAll(/\([^)]*\)/g, ' ')
    .replaceAll(/\b(default|built-in)\b/g, ' ')
    .replaceAll(/[^\p{L}\p{M}\p{N}]+/gu, ' ')
    .trim();

/** Finds a device by its name. An exact match is preferred to a partial one. */
export function findDeviceByLabel<Device extends { label: string }>(
  devices: Device[],
  label: string,
): Device | undefined {
  const wanted = normalizeDeviceLabel(label);
  if (!wanted) return undefined;
  const named = devices
    .map((device) => ({ device, name: normalizeDeviceLabel(device.label) }))
    .filter(({ name }) => name);
  const match =
    named.find(({ name }) => name === wanted) ??
    named.find(({ name }) => name.includes(wanted) || wanted.includes(name));
  return match?.device;
}
