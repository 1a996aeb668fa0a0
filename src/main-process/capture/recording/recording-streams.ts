import { rm } from 'node:fs/promises';
import { isOneOf } from '#contracts/base/is-one-of';
import { isJsonObject } from '#contracts/base/json';
import { type PictureTimes, RECORDING_STREAM_KINDS, type RecordedStream } from '#contracts/capture/recording';
import { isFiniteNumber } from '#render-model/base/numbers';
import { registerIpc } from '../../shell/ipc/register-ipc';
import {
  abortRecordingStream,
  appendRecordingStream,
  beginRecordingStream,
  finishRecordingStream,
} from './recording-stream';
import { saveRecordingData } from './recordings-folder';
import { readVideoStart } from './video-times';
import { writeVideoIndex } from './write-video-index';

/** Largest number of frame times that are accepted from a page for one recording. */
const MOST_PICTURE_TIMES = 300;

const asRecording = (filePath: string): RecordedStream => ({ videoPath: filePath, filePath });

/** Saves the cursor's positions next to a finished video. If this fails, the video is returned without them. */
async function addCursorData(filePath: string, cursorData: unknown): Promise<RecordedStream> {
  if (typeof cursorData !== 'string') return asRecording(filePath);
  try {
    return { ...asRecording(filePath), cursorPath: await saveRecordingData('cursor', cursorData) };
  } catch (error) {
    console.error(`[recording] ${filePath} stays without its cursor track:`, error);
    return asRecording(filePath);
  }
}

async function addIndex(filePath: string): Promise<RecordedStream> {
  const indexedPath = await writeVideoIndex(filePath);
  if (indexedPath === null) return asRecording(filePath);
  await rm(filePath, { force: true }).catch(() => {});
  return asRecording(indexedPath);
}

function readPictureTimes(value: unknown): PictureTimes | null {
  const { startedAtEpochMs, takenAtEpochMs } = isJsonObject(value) ? value : {};
  if (!isFiniteNumber(startedAtEpochMs) || !Array.isArray(takenAtEpochMs)) return null;
  return { startedAtEpochMs, takenAtEpochMs: takenAtEpochMs.filter(isFiniteNumber).slice(0, MOST_PICTURE_TIMES) };
}

/** Returns when a recorded video began, or nothing if the video can't be read. */
async function findStartTime(filePath: string, value: unknown): Promise<Pick<RecordedStream, 'startedAtEpochMs'>> {
  const pictureTimes = readPictureTimes(value);
  if (!pictureTimes) return {};
  try {
    return { startedAtEpochMs: await readVideoStart(filePath, pictureTimes) };
  } catch (error) {
    console.warn(`[recording] When ${filePath} began is not known exactly:`, error);
    return {};
  }
}

/** Registers the channels through which pages write their own recordings to disk. */
export function registerRecordingStreams(): void {
  registerIpc('recording-stream:begin', ({ sender }, start) => {
    const { kind, mimeType } = isJsonObject(start) ? start : {};
    if (!isOneOf(RECORDING_STREAM_KINDS, kind) || typeof mimeType !== 'string')
      throw new Error('Invalid recording stream request');
    return beginRecordingStream(kind, mimeType, sender);
  });
  registerIpc('recording-stream:append', ({ sender }, token, chunk) => appendRecordingStream(token, chunk, sender));
  registerIpc('recording-stream:finish', async ({ sender }, end) => {
    const { token, cursorData, pictureTimes, isCutShort } = isJsonObject(end) ? end : {};
    const { filePath, kind } = await finishRecordingStream(token, sender, isCutShort === true);
    const start = await findStartTime(filePath, pictureTimes);
    if (kind === 'screen') return { ...(await addCursorData(filePath, cursorData)), ...start };
    // Adds an index unless the recording was cut short by a full disk, which has no room for a second copy of the
    // video.
    if (kind === 'camera' && !isCutShort) return { ...(await addIndex(filePath)), ...start };
    return { ...asRecording(filePath), ...start };
  });
  registerIpc('recording-stream:abort', ({ sender }, token) => abortRecordingStream(token, sender));
}
