const names = { audioinput: 'Microphone', videoinput: 'Camera' };

/** Lists the browser's microphones or cameras with names to show. Empty if the browser refuses. */
export async function listMediaDevices(kind: keyof typeof names): Promise<{ id: string; label: string }[]> {
  const devices = await navigator.mediaDevices.enumerateDevices().catch(() => []);
  return devices
    .filter((device) => device.kind === kind)
    .map(({ deviceId, label }, index) => ({ id: deviceId, label: label.trim() || `${names[kind]} ${index + 1}` }));
}
