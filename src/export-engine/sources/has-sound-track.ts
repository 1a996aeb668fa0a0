import { ALL_FORMATS, BlobSource, Input } from 'mediabunny';
import { createExportMediaSource } from './media-source';

/** Whether a video, or the one at an address, can be heard. Fails for one that can't be read. */
export async function hasSoundTrack(video: string | Blob): Promise<boolean> {
  const source = typeof video === 'string' ? await createExportMediaSource(video) : new BlobSource(video);
  const input = new Input({ source, formats: ALL_FORMATS });
  try {
    return (await input.getPrimaryAudioTrack()) !== null;
  } finally {
    input.dispose();
  }
}
