import type { RecordingStreamEnd, RecordingStreamStart } from '#contracts/capture/recording';
import { getPageBridge } from '../page-bridge';

/** Keeps one slice in memory at a time, well below what the main process takes in one message. */
export const RECORDING_STREAM_SLICE_BYTES = 16 * 1024 * 1024;

type MediaStreamToDiskOptions = RecordingStreamStart & Omit<RecordingStreamEnd, 'token'>;

/** Sends it in slices, one at a time. */
export async function appendToRecordingStream(token: string, media: Blob): Promise<void> {
  for (let offset = 0; offset < media.size; offset += RECORDING_STREAM_SLICE_BYTES) {
    const slice = media.slice(offset, offset + RECORDING_STREAM_SLICE_BYTES);
    await getPageBridge().recordingStreamAppend(token, await slice.arrayBuffer());
  }
}

/** Hands what the page has recorded to the main process, which keeps it as a file. */
export async function streamMediaBlobToDisk(
  media: Blob,
  { kind, mimeType, ...measured }: MediaStreamToDiskOptions,
): Promise<{ filePath: string; cursorPath: string | undefined }> {
  const bridge = getPageBridge();
  const token = await bridge.recordingStreamBegin({ kind, mimeType });
  try {
    await appendToRecordingStream(token, media);
    const { filePath, cursorPath } = await bridge.recordingStreamFinish({ token, ...measured });
    return { filePath, cursorPath };
  } catch (error) {
    bridge.recordingStreamAbort(token).catch(() => {});
    throw error;
  }
}
