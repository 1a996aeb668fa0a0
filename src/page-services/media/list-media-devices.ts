const names = { audioinput: 'Microphone', videoinput: 'Camera' };

/** The browser's own microphones or cameras, each with a name to show. Empty if it won't list them. */
export async function listMediaDevices(kind: keyof typeof names): Promise<{ id: string; label: string }[]> {
  const devices = await navigator.mediaDevices.enumerateDevices().catch(() => []);
  return devices
    .filter((device) => device.kind === kind)
    .map(({ deviceId, label }, index) => ({ id: deviceId, label: label.trim() || `${names[kind]} ${index + 1}` }));
}
