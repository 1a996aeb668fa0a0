import { randomUUID } from 'node:crypto';
import { type FileHandle, rm, stat } from 'node:fs/promises';
import { types } from 'node:util';
import type { WebContents } from 'electron';
import type { RecordingStreamKind } from '#contracts/capture/recording';
import { appState, appWindows, isLiveWindow } from '../../app-state';
import { services } from '../../services';
import { onPageEnd, type PageEnd } from '../../shell/ipc/on-page-end';
import { DisplaySleepBlocker } from './display-sleep-blocker';
import { createRecordingFile, holdRecording } from './recordings-folder';

const MAX_ACTIVE_SESSIONS = 4;
const MAX_RECORDING_STREAM_CHUNK_BYTES = 64 * 1024 * 1024;

const filePrefixes: Record<RecordingStreamKind, string> = {
  screen: 'recording',
  camera: 'camera',
  voiceover: 'voiceover',
};

/** A file that a page writes a recording to. */
interface RecordingStream {
  readonly kind: RecordingStreamKind;
  readonly page: WebContents;
  readonly filePath: string;
  readonly file: FileHandle;
  readonly forgetPage: () => void;
  readonly letSweepsPass: () => void;
  readonly displaySleep: DisplaySleepBlocker;
  /** Settles when everything appended so far is written, or has failed. */
  written: Promise<void>;
  /** The first write that failed. Nothing is written after it: the file would have a hole. */
  failure: Error | null;
}

const streams = new Map<string, RecordingStream>();
/** Streams whose file is just being created. */
let openingCount = 0;

function findStream(token: unknown, page: WebContents): RecordingStream | null {
  const stream = typeof token === 'string' ? streams.get(token) : undefined;
  return stream?.page === page ? stream : null;
}

function getStream(token: unknown, page: WebContents): RecordingStream {
  const stream = findStream(token, page);
  if (!stream) throw new Error('Unknown recording stream token');
  return stream;
}

async function closeStream(token: string, stream: RecordingStream): Promise<void> {
  streams.delete(token);
  stream.forgetPage();
  stream.displaySleep.allow();
  await stream.written;
  stream.letSweepsPass();
  await stream.file.close();
}

/**
 * Ends a stream without a result. Its file goes too, unless it is all that is left of a recording: pages abort a stream
 * when an append fails, as on a full disk.
 */
async function dropStream(token: string, stream: RecordingStream, isPageLost: boolean): Promise<void> {
  await closeStream(token, stream).catch(() => {});
  const { size } = await stat(stream.filePath).catch(() => ({ size: 0 }));
  const isAllThatIsLeft = size > 0 && (isPageLost || stream.failure !== null);
  if (isAllThatIsLeft) console.log(`[recording] Kept the unfinished ${stream.filePath}`);
  else await rm(stream.filePath, { force: true }).catch(() => {});
}

/** A page that the person closes has given its recording up; one that dies, or goes with the application or the session, has not. */
const mayMissRecording = (end: PageEnd) =>
  end === 'lost' || appState.isAppQuitting || !services.account.hasVerifiedActiveSession();

export async function beginRecordingStream(
  kind: RecordingStreamKind,
  mimeType: string,
  page: WebContents,
): Promise<string> {
  if (streams.size + openingCount >= MAX_ACTIVE_SESSIONS) throw new Error('Too many concurrent recording streams');
  // Nobody can close the dock. When its window goes, the system has taken it, as when it shuts down.
  const isDock = isLiveWindow(appWindows.dock) && appWindows.dock.webContents === page;
  let isPageGone = false;
  const stopWatching = onPageEnd(page, () => {
    isPageGone = true;
  });
  openingCount += 1;
  try {
    const extension = mimeType.includes('mp4') ? 'mp4' : 'webm';
    const { filePath, handle: file } = await createRecordingFile(filePrefixes[kind], extension);
    if (isPageGone) {
      await file.close();
      await rm(filePath, { force: true });
      throw new Error('The page has ended before its recording stream began.');
    }
    const token = randomUUID();
    const stream: RecordingStream = {
      kind,
      page,
      filePath,
      file,
      forgetPage: onPageEnd(page, (end) => dropStream(token, stream, isDock || mayMissRecording(end))),
      letSweepsPass: holdRecording(filePath),
      displaySleep: new DisplaySleepBlocker(),
      written: Promise.resolve(),
      failure: null,
    };
    // The page's capture ends with a display that goes to sleep, also during a pause.
    if (kind === 'screen') stream.displaySleep.block();
    streams.set(token, stream);
    return token;
  } finally {
    openingCount -= 1;
    stopWatching();
  }
}

export async function appendRecordingStream(token: unknown, chunk: unknown, page: WebContents): Promise<void> {
  const stream = getStream(token, page);
  if (!types.isArrayBuffer(chunk) && !types.isUint8Array(chunk)) throw new Error('Invalid recording stream chunk');
  if (chunk.byteLength === 0 || chunk.byteLength > MAX_RECORDING_STREAM_CHUNK_BYTES) {
    throw new Error('Invalid recording stream chunk size');
  }
  const write = stream.written.then(async () => {
    if (stream.failure) throw stream.failure;
    try {
      await stream.file.writeFile(types.isArrayBuffer(chunk) ? new Uint8Array(chunk) : chunk);
    } catch (error) {
      stream.failure = error as Error;
      throw error;
    }
  });
  stream.written = write.catch(() => {});
  await write;
}

/** Closes the file and gives it. A write that has failed fails this too, unless the page knows; the file stays anyway. */
export async function finishRecordingStream(
  token: unknown,
  page: WebContents,
  isKnownToBeCutShort: boolean,
): Promise<{ filePath: string; kind: RecordingStreamKind }> {
  const stream = getStream(token, page);
  await closeStream(token as string, stream);
  const { filePath, kind, failure } = stream;
  const { size } = await stat(filePath);
  if (size === 0) {
    await rm(filePath, { force: true });
    throw failure ?? new Error('Recording stream finished without data');
  }
  if (failure && !isKnownToBeCutShort) {
    console.log(`[recording] Kept the unfinished ${filePath}`);
    throw failure;
  }
  return { filePath, kind };
}

export async function abortRecordingStream(token: unknown, page: WebContents): Promise<void> {
  const stream = findStream(token, page);
  if (stream) await dropStream(token as string, stream, false);
}
