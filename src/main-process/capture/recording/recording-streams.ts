import { rm } from 'node:fs/promises';
import { isOneOf } from '#contracts/base/is-one-of';
import { isJsonObject } from '#contracts/base/json';
import { RECORDING_STREAM_KINDS, type RecordedStream } from '#contracts/capture/recording';
import { registerIpc } from '../../shell/ipc/register-ipc';
import { normalizeCameraTimescale } from './normalize-camera';
import {
  abortRecordingStream,
  appendRecordingStream,
  beginRecordingStream,
  finishRecordingStream,
} from './recording-stream';
import { saveRecordingData } from './recordings-folder';

const asRecording = (filePath: string): RecordedStream => ({ videoPath: filePath, filePath });

/** The video is complete: a cursor track that can't be written must not cost it. */
async function addCursorData(filePath: string, cursorData: unknown): Promise<RecordedStream> {
  if (typeof cursorData !== 'string') return asRecording(filePath);
  try {
    return { ...asRecording(filePath), cursorPath: await saveRecordingData('cursor', cursorData) };
  } catch (error) {
    console.error(`[recording] ${filePath} stays without its cursor track:`, error);
    return asRecording(filePath);
  }
}

async function matchWallClock(filePath: string, wallDurationSeconds: unknown): Promise<RecordedStream> {
  if (typeof wallDurationSeconds !== 'number' || !Number.isFinite(wallDurationSeconds)) return asRecording(filePath);
  const outputPath = filePath.replace(/\.[A-Za-z0-9]+$/, '-normalized.mp4');
  const normalizedPath = await normalizeCameraTimescale(filePath, outputPath, wallDurationSeconds);
  if (normalizedPath === null) return asRecording(filePath);
  await rm(filePath, { force: true }).catch(() => {});
  return asRecording(normalizedPath);
}

/** Lets pages write recordings that they made themselves to disk. */
export function registerRecordingStreams(): void {
  registerIpc('recording-stream:begin', ({ sender }, start) => {
    const { kind, mimeType } = isJsonObject(start) ? start : {};
    if (!isOneOf(RECORDING_STREAM_KINDS, kind) || typeof mimeType !== 'string')
      throw new Error('Invalid recording stream request');
    return beginRecordingStream(kind, mimeType, sender);
  });
  registerIpc('recording-stream:append', ({ sender }, token, chunk) => appendRecordingStream(token, chunk, sender));
  registerIpc('recording-stream:finish', async ({ sender }, end) => {
    const { token, cursorData, wallDurationSeconds, isCutShort } = isJsonObject(end) ? end : {};
    const { filePath, kind } = await finishRecordingStream(token, sender, isCutShort === true);
    if (kind === 'screen') return addCursorData(filePath, cursorData);
    if (kind === 'camera') return matchWallClock(filePath, wallDurationSeconds);
    return asRecording(filePath);
  });
  registerIpc('recording-stream:abort', ({ sender }, token) => abortRecordingStream(token, sender));
}
