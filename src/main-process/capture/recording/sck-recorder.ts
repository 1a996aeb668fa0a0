import type { ChildProcessWithoutNullStreams } from 'node:child_process';
import { stat } from 'node:fs/promises';
import { isJsonObject } from '#contracts/base/json';
import {
  type NativeRecordingConfig,
  type NativeRecordingResult,
  NO_NATIVE_RECORDING,
  RECORDER_ENDED,
  type SCKStatusEvent,
} from '#contracts/capture/recording';
import { appState } from '../../app-state';
import { isMac } from '../../platform';
import { hasHelper, spawnHelper } from '../../programs/helper-programs';
import { readJsonLines } from '../../programs/json-lines';
import type { ScreenRecorderService } from '../../services/recording';
import { SleepBlocker } from '../../sleep-blocker';
import { isCursorJournal } from './cursor-journal';
import { discardRecording, listRecordingFiles, protectFromCleanup } from './recordings-folder';

const STOP_LIMIT_MS = 30_000;
const DISCARD_LIMIT_MS = 1000;
/** Longest time to wait for the last output of a recorder that has exited. */
const LAST_LINES_MS = 500;
const DEFAULT_BACKEND = 'legacy-avassetwriter';

/** A line of the recorder's JSON output. */
interface StatusLine {
  status?: SCKStatusEvent['status'] | 'started' | 'stopped' | 'telemetry';
  backend?: string;
  firstSampleWallClock?: number;
  /** Time of a "paused" or "resumed" event. Some recorders don't report it. */
  wallClock?: number;
  path?: string;
  segmentPaths?: string[];
  duration?: number;
  telemetry?: unknown;
  /** Reason why a start or a stop has failed. */
  error?: string;
  message?: string;
}

/** One run of the native recorder. */
interface Run {
  readonly program: ChildProcessWithoutNullStreams;
  readonly outputPath: string;
  /** Settles when the recorder has exited and its output has been read. */
  readonly ended: Promise<void>;
  backend: string;
  firstSampleWallClock: number | null;
  hasStarted: boolean;
  /** True once the recording was returned to the page or discarded. */
  isSettled: boolean;
  /** True if the page that started the recording is gone. */
  isAbandoned: boolean;
  /** Receives every line that the recorder prints while a start or a stop waits for its answer. */
  onLine: ((line: StatusLine) => void) | null;
  /** Result of stopping the recording, shared by all callers. */
  stopOutcome: Promise<NativeRecordingResult> | null;
}

const displaySleep = new SleepBlocker('prevent-display-sleep');
let current: Run | null = null;
/** The last recording, if stopping it has failed. The next stop returns what exists of it. */
let unfinished: Run | null = null;

/**
 * Marks a native recorder as ended. Remembers an unfinished recording, since its files may be all that is left of it.
 */
function markAsEnded(run: Run): void {
  if (current === run) current = null;
  if (current === null && run.hasStarted && !run.isSettled) unfinished = run;
}
let statusCallback: ((event: SCKStatusEvent) => void) | null = null;

export function setSCKStatusCallback(callback: (event: SCKStatusEvent) => void): void {
  statusCallback = callback;
}

export const isSCKAvailable = () => isMac() && hasHelper('lumarek-sck-recorder');

export function getCurrentRecording(): ScreenRecorderService['recording'] {
  if (!current) return null;
  const { outputPath, firstSampleWallClock } = current;
  return { outputPath, firstSampleWallClock };
}

const describeFailure = ({ error, message }: StatusLine) => [error, message].filter(Boolean).join(': ');

function sendCommand({ program }: Run, command: 'stop' | 'pause' | 'resume' | 'discard'): boolean {
  if (!program.stdin.writable) return false;
  program.stdin.write(`${command}\n`);
  return true;
}

const waitForEnd = (program: ChildProcessWithoutNullStreams) =>
  new Promise<void>((resolve) => {
    program.once('close', () => resolve());
    // Stops waiting soon after "exit", because "close" might never come: a child process of the recorder may keep the
    // output open.
    program.once('exit', () => setTimeout(resolve, LAST_LINES_MS).unref());
  });

function reportStatus({ status, message, error, firstSampleWallClock, wallClock }: StatusLine): void {
  if (status !== 'paused' && status !== 'resumed' && status !== 'error' && status !== 'firstSample') return;
  statusCallback?.({
    status,
    ...(message !== undefined && { message }),
    ...(error !== undefined && { error }),
    ...(firstSampleWallClock !== undefined && { firstSampleWallClock }),
    ...(wallClock !== undefined && { wallClock }),
  });
}

function handleLine(run: Run, line: StatusLine): void {
  if (line.status === 'telemetry') {
    if (appState.isDev) console.log('[sck-telemetry]', line);
    return;
  }
  if (line.status === 'started') {
    run.hasStarted = true;
    run.backend = line.backend ?? run.backend;
    if (appState.isDev) console.log(`[sck-recorder] records with ${run.backend}`);
  }
  run.firstSampleWallClock ??= line.firstSampleWallClock ?? null;
  reportStatus(line);
  run.onLine?.(line);
}

function handleEnd(run: Run): void {
  const endedByItself = run.hasStarted && !run.isSettled && !run.stopOutcome;
  markAsEnded(run);
  // Lets the display sleep only if no recording is running. After a stop that timed out, the next recording may already
  // have begun.
  if (current === null) displaySleep.allow();
  if (endedByItself) {
    reportStatus({ status: 'error', error: RECORDER_ENDED, message: 'The screen recorder has stopped unexpectedly.' });
  }
}

function spawnRecorder(config: NativeRecordingConfig & { outputPath: string }): Run {
  const program = spawnHelper('lumarek-sck-recorder', [JSON.stringify(config)], 'sck-recorder');
  const run: Run = {
    program,
    outputPath: config.outputPath,
    ended: waitForEnd(program),
    backend: DEFAULT_BACKEND,
    firstSampleWallClock: null,
    hasStarted: false,
    isSettled: false,
    isAbandoned: false,
    onLine: null,
    stopOutcome: null,
  };
  void run.ended.then(protectFromCleanup(run.outputPath));
  readJsonLines(program.stdout, (line) => {
    if (isJsonObject(line)) handleLine(run, line);
  });
  return run;
}

/** Starts the recorder and resolves once it is capturing. */
export async function startSCKRecording(config: NativeRecordingConfig & { outputPath: string }): Promise<void> {
  if (current) throw new Error('Native recording already in progress');
  const run = spawnRecorder(config);
  current = run;
  unfinished = null;

  await new Promise<void>((resolve, reject) => {
    run.onLine = (line) => {
      if (line.status === 'started') {
        run.onLine = null;
        displaySleep.block();
        resolve();
      } else if (line.error !== undefined) {
        run.onLine = null;
        reject(new Error(describeFailure(line)));
      }
    };
    run.program.once('error', reject);
    void run.ended.then(() => {
      handleEnd(run);
      const { exitCode, signalCode } = run.program;
      reject(new Error(`SCK recorder exited with code ${exitCode ?? signalCode} before starting`));
    });
  });
}

function readResult({ segmentPaths, path, duration, backend, telemetry }: StatusLine, run: Run): NativeRecordingResult {
  const videoPaths = segmentPaths?.length ? segmentPaths : path ? [path] : [];
  return {
    videoPath: videoPaths[0] ?? '',
    ...(videoPaths.length > 1 && { videoPaths }),
    duration: duration || 0,
    backend: backend ?? run.backend,
    telemetry,
  };
}

function requestStop(run: Run): Promise<NativeRecordingResult> {
  return new Promise((resolve, reject) => {
    const settle = () => {
      clearTimeout(timer);
      run.onLine = null;
    };
    const fail = (message: string) => {
      settle();
      reject(new Error(message));
    };
    const timer = setTimeout(() => {
      run.program.kill('SIGKILL');
      markAsEnded(run);
      fail('SCK recorder stop timed out after 30 seconds');
    }, STOP_LIMIT_MS);

    run.onLine = (line) => {
      if (line.status === 'stopped') {
        run.isSettled = true;
        settle();
        resolve(readResult(line, run));
      } else if (line.error !== undefined) {
        fail(describeFailure(line));
      }
    };
    void run.ended.then(() => fail('SCK recorder exited before sending stop confirmation'));
    if (!sendCommand(run, 'stop')) {
      markAsEnded(run);
      fail('Failed to send stop command');
    }
  });
}

/**
 * Returns the segments of a recording that wasn't stopped properly. Leaves out empty files, with which an editor
 * couldn't open the others.
 */
async function listParts({ outputPath }: Run): Promise<string[]> {
  const files = (await listRecordingFiles(outputPath)).filter((file) => !isCursorJournal(file));
  const sizes = await Promise.all(files.map(async (file) => (await stat(file)).size));
  const written = files.filter((_, index) => sizes[index]! > 0);
  // Returns the empty files if there are no others, because the encoder may still be writing the first segment.
  return written.length > 0 ? written : files;
}

/** Stops the recording and returns it. If no recorder is running, returns what an earlier failure has left. */
export async function stopSCKRecording(): Promise<NativeRecordingResult> {
  if (current) {
    current.stopOutcome ??= requestStop(current);
    return current.stopOutcome;
  }
  const run = unfinished;
  const segmentPaths = run ? await listParts(run) : [];
  if (!run || segmentPaths.length === 0) throw new Error(NO_NATIVE_RECORDING);
  unfinished = null;
  run.isSettled = true;
  return readResult({ segmentPaths }, run);
}

async function endWithoutResult(run: Run): Promise<void> {
  run.onLine = null;
  const timer = setTimeout(() => run.program.kill('SIGKILL'), DISCARD_LIMIT_MS);
  if (!sendCommand(run, 'discard')) run.program.kill('SIGKILL');
  await run.ended;
  clearTimeout(timer);
}

/** Discards the recording, unless a stop has already handed it over. Never throws. */
export async function terminateSCKRecording(): Promise<void> {
  const run = current ?? unfinished;
  if (!run || run.isAbandoned) return;
  const isHandedOver = run.isSettled;
  run.isSettled = true;
  if (run === current) await endWithoutResult(run);
  else unfinished = null;
  if (!isHandedOver) await discardRecording(run.outputPath);
}

/**
 * Finishes the recording of a page or application that is ending. Never discards it: if the stop fails, the files are
 * all that is left.
 */
export async function finishAbandonedRecording(): Promise<void> {
  for (const run of [current, unfinished]) if (run) run.isAbandoned = true;
  if (!current) return;
  try {
    const { videoPath } = await stopSCKRecording();
    console.log(`[recording] Finished the recording of a page that is gone: ${videoPath}`);
  } catch (error) {
    console.error('[recording] The recording of a page that is gone was not finished; its files are kept:', error);
  }
}

export function pauseSCKRecording(): void {
  if (current && sendCommand(current, 'pause')) displaySleep.allow();
}

export function resumeSCKRecording(): void {
  if (current && sendCommand(current, 'resume')) displaySleep.block();
}
