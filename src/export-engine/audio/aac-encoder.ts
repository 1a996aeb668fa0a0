import { canEncodeAudio } from 'mediabunny';

export const AAC_BITRATE = 192_000;

let ready: Promise<void> | undefined;

async function registerIfMissing(): Promise<void> {
  if (await canEncodeAudio('aac', { bitrate: AAC_BITRATE })) return;
  const { registerAacEncoder } = await import('@mediabunny/aac-encoder');
  registerAacEncoder();
}

/** Registers our own AAC encoder if the platform has none. */
export function ensureAacEncoder(): Promise<void> {
  ready ??= registerIfMissing();
  return ready;
}
