import { ALL_FORMATS, BlobSource, Input } from 'mediabunny';
import { createExportMediaSource } from './media-source';

/** Whether a video has sound. Rejects if the video can't be read. */
export async function hasSoundTrack(video: string | Blob): Promise<boolean> {
  const source = typeof video === 'string' ? await createExportMediaSource(video) : new BlobSource(video);
  const input = new Input({ source, formats: ALL_FORMATS });
  try {
    return (await input.getPrimaryAudioTrack()) !== null;
  } finally {
    input.dispose();
  }
}
