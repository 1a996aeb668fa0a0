import type { RecordingStreamEnd, RecordingStreamStart } from '#contracts/capture/recording';
import { getPageBridge } from '../page-bridge';

/**
 * Size of the pieces in which a recording is sent. It is far below the limit for one message, and only one piece is in
 * memory.
 */
export const RECORDING_STREAM_SLICE_BYTES = 16 * 1024 * 1024;

type MediaStreamToDiskOptions = RecordingStreamStart & Omit<RecordingStreamEnd, 'token'>;

/** Appends media to a recording in the main process, in pieces that are sent one at a time. */
export async function appendToRecordingStream(token: string, media: Blob): Promise<void> {
  for (let offset = 0; offset < media.size; offset += RECORDING_STREAM_SLICE_BYTES) {
    const slice = media.slice(offset, offset + RECORDING_STREAM_SLICE_BYTES);
    await getPageBridge().recordingStreamAppend(token, await slice.arrayBuffer());
  }
}

/** Saves a recorded blob as a file in the main process. */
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
