/** What two names of one device have in common, whoever tells them: the system or the browser. */
const normalizeDeviceLabel = (label: string): string =>
  label
    .normalize('NFKC')
    .toLowerCase()
    .replaceAll(/\([^)]*\)/g, ' ')
    .replaceAll(/\b(default|built-in)\b/g, ' ')
    .replaceAll(/[^\p{L}\p{M}\p{N}]+/gu, ' ')
    .trim();

/** The device that a name means: one of exactly that name before one whose name holds it or is part of it. */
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
