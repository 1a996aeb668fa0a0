import { randomUUID } from 'node:crypto';
import { type FileHandle, rm, stat } from 'node:fs/promises';
import { types } from 'node:util';
import type { WebContents } from 'electron';
import type { RecordingStreamKind } from '#contracts/capture/recording';
import { appState, appWindows, isLiveWindow } from '../../app-state';
import { services } from '../../services';
import { onPageEnd, type PageEnd } from '../../shell/ipc/on-page-end';
import { SleepBlocker } from '../../sleep-blocker';
import { createRecordingFile, protectFromCleanup } from './recordings-folder';

const MAX_ACTIVE_SESSIONS = 4;
const MAX_RECORDING_STREAM_CHUNK_BYTES = 64 * 1024 * 1024;

const filePrefixes: Record<RecordingStreamKind, string> = {
  screen: 'recording',
  camera: 'camera',
  voiceover: 'voiceover',
};

/** A recording that a page writes to a file. */
interface RecordingStream {
  readonly kind: RecordingStreamKind;
  readonly page: WebContents;
  readonly filePath: string;
  readonly file: FileHandle;
  readonly forgetPage: () => void;
  readonly endProtection: () => void;
  readonly displaySleep: SleepBlocker;
  /** Settles when all data appended so far has been written or has failed. */
  written: Promise<void>;
  /**
   * Error of the first failed write to a recording. Nothing more is written after it, since the file would have a gap.
   */
  failure: Error | null;
}

const streams = new Map<string, RecordingStream>();
/** Number of recordings whose file is being created. */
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
  stream.endProtection();
  await stream.file.close();
}

/** Aborts writing a recording and deletes its file, unless the file is all that is left of the recording. */
async function dropStream(token: string, stream: RecordingStream, isPageLost: boolean): Promise<void> {
  await closeStream(token, stream).catch(() => {});
  const { size } = await stat(stream.filePath).catch(() => ({ size: 0 }));
  const isAllThatIsLeft = size > 0 && (isPageLost || stream.failure !== null);
  if (isAllThatIsLeft) console.log(`[recording] Kept the unfinished ${stream.filePath}`);
  else await rm(stream.filePath, { force: true }).catch(() => {});
}

/**
 * Whether the user may miss the recording of a page that has ended. Closing the page means that the recording isn't
 * wanted, but a crash, a quit or a sign-out doesn't.
 */
const isRecordingStillWanted = (end: PageEnd) =>
  end === 'lost' || appState.isAppQuitting || !services.account.hasVerifiedActiveSession();

export async function beginRecordingStream(
  kind: RecordingStreamKind,
  mimeType: string,
  page: WebContents,
): Promise<string> {
  if (streams.size + openingCount >= MAX_ACTIVE_SESSIONS) throw new Error('Too many concurrent recording streams');
  // Whether the dock was closed. Users can't do that, so the system is ending the application, for instance to shut
  // down.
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
      forgetPage: onPageEnd(page, (end) => dropStream(token, stream, isDock || isRecordingStillWanted(end))),
      endProtection: protectFromCleanup(filePath),
      displaySleep: new SleepBlocker('prevent-display-sleep'),
      written: Promise.resolve(),
      failure: null,
    };
    // Keeps the display awake, even during a pause, because the page's capture would end if the display went to sleep.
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

/**
 * Closes a recording's file and returns it. Throws if a write has failed and the page doesn't know yet; the file is
 * kept.
 */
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
