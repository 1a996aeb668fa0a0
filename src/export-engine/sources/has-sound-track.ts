import { ALL_FORMATS, Input } from 'mediabunny';
import { createExportMediaSource } from './media-source';

/** Fails for a file that can't be read. */
export async function hasSoundTrack(url: string): Promise<boolean> {
  const input = new Input({ source: await createExportMediaSource(url), formats: ALL_FORMATS });
  try {
    return (await input.getPrimaryAudioTrack()) !== null;
  } finally {
    input.dispose();
  }
}
