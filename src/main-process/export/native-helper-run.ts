import type { ChildProcessWithoutNullStreams } from 'node:child_process';
import { rename } from 'node:fs/promises';
import type { Size } from '#contracts/base/geometry';
import { isJsonObject } from '#contracts/base/json';
import { messageOf } from '#contracts/base/message-of';
import { spawnHelper } from '../programs/helper-programs';
import { readLines } from '../programs/json-lines';
import { assertCropped, getUncheckedVideoPath } from './cropped-video';
import { CANCELLED, type EngineRun, type ExportJobHandle, failed, type SnapshotChange } from './export-job';
import { shouldOpenDevTools } from './hidden-export-window';
import { toSnapshotChange } from './native-helper-events';
import { openNativeHelperDebugWindow, type TelemetryWindow } from './telemetry-window';

const REPORTED_ERROR_LINES = 16;

type Helper = ChildProcessWithoutNullStreams;

function openTelemetry({ id, request }: ExportJobHandle): TelemetryWindow | null {
  if (!shouldOpenDevTools()) return null;
  const telemetry = openNativeHelperDebugWindow(id);
  telemetry.log('log', 'export_start', {
    jobId: id,
    engineSelectionReason: request.engineSelectionReason ?? null,
    engineSelectionTelemetry: request.engineSelectionTelemetry ?? null,
    engineSelectionAudit: request.engineSelectionAudit ?? null,
    manifestPath: request.manifestPath,
    outputPath: request.outputTarget.finalPath,
    tempPath: request.outputTarget.tempPath,
    qualityPlan: request.qualityPlan ?? null,
  });
  return telemetry;
}

/** Checks a finished video whose canvas is cropped, moves it to its final path and ends the job. Never rejects. */
async function completeCropped(job: ExportJobHandle, croppedSize: Size, completed: SnapshotChange): Promise<void> {
  const { outputTarget } = job.request;
  const uncheckedPath = getUncheckedVideoPath(outputTarget.tempPath);
  try {
    await assertCropped(uncheckedPath, croppedSize);
    if (job.cancelRequested) return job.report(CANCELLED);
    await rename(uncheckedPath, outputTarget.finalPath);
    job.report({ ...completed, filePath: outputTarget.finalPath });
  } catch (error) {
    job.report(failed(messageOf(error)));
  }
}

/** Reports the events of a native export helper. The returned function resolves when a finished video is checked. */
function followEvents(helper: Helper, job: ExportJobHandle, telemetry: TelemetryWindow | null): () => Promise<void> {
  const { croppedSize } = job.request;
  let check = Promise.resolve();
  readLines(helper.stdout, (line, isComplete) => {
    if (!isComplete || !line.trim()) return;
    try {
      const event: unknown = JSON.parse(line);
      if (!isJsonObject(event)) throw new Error('An event must be an object.');
      telemetry?.log('log', String(event.type), event);
      const change = toSnapshotChange(event, job.snapshot);
      if (croppedSize && change.status === 'completed') check = completeCropped(job, croppedSize, change);
      else job.report(change);
    } catch (error) {
      console.error('[native-export-helper] Failed to parse event:', line, error);
      telemetry?.log('error', 'parse_error', { line, error: messageOf(error) });
    }
  });
  return () => check;
}

/** Reports the end of a native export helper, in case the helper hasn't reported it itself. */
function followEnd(
  helper: Helper,
  job: ExportJobHandle,
  telemetry: TelemetryWindow | null,
  untilChecked: () => Promise<void>,
): void {
  let errorLines: string[] = [];
  readLines(helper.stderr, (text) => {
    const line = text.trim();
    if (!line) return;
    errorLines = [...errorLines, line].slice(-REPORTED_ERROR_LINES);
    telemetry?.log('warn', 'stderr', { line });
  });
  helper.on('error', ({ message }) => {
    telemetry?.log('error', 'process_error', { message });
    job.report(failed('Failed to start native export helper.', message));
  });
  // Waits only for "exit" after a cancel. "close" may come much later, because a child process can keep the pipes open.
  helper.on('exit', (code) => {
    if (job.cancelRequested && code !== 0) job.report(CANCELLED);
  });
  helper.on('close', async (code, signal) => {
    await untilChecked();
    if (job.snapshot.status !== 'running') return;
    // Treats a SIGKILL as a failure if nobody has asked to cancel. It comes from the system, for instance if memory
    // runs out.
    const cancelled = job.cancelRequested || signal === 'SIGTERM';
    const stderrSummary = errorLines.join('\n');
    telemetry?.log(cancelled ? 'warn' : 'error', 'process_close', { code, signal, cancelled, stderrSummary });
    const message = `Native export helper exited unexpectedly (${signal ?? code ?? 'unknown'}).`;
    job.report(cancelled ? CANCELLED : failed(message, `${message}\n\n${stderrSummary}`.trim()));
  });
}

/** Runs a job in the native export helper, which reads the manifest and moves the finished file to its final path. */
export function openNativeHelper(job: ExportJobHandle): EngineRun {
  const { manifestPath, outputTarget, croppedSize } = job.request;
  if (!manifestPath) {
    // Reports the error later, because the caller needs the job's id first.
    queueMicrotask(() => job.report(failed('Missing native export manifest.')));
    return { requestStop: () => false, forceStop() {}, async release() {} };
  }
  const telemetry = openTelemetry(job);
  const options = {
    '--job-id': job.id,
    '--manifest-path': manifestPath,
    '--temp-output-path': outputTarget.tempPath,
    '--final-output-path': croppedSize ? getUncheckedVideoPath(outputTarget.tempPath) : outputTarget.finalPath,
  };
  const logLabel = `native-export-helper][${job.id}`;
  const helper = spawnHelper('lumarek-export-helper', ['run', ...Object.entries(options).flat()], logLabel);
  helper.stdin.end();
  followEnd(helper, job, telemetry, followEvents(helper, job, telemetry));
  const ended = new Promise((resolve) => helper.once('exit', resolve).once('error', resolve));

  return {
    requestStop: () => !helper.killed && helper.kill('SIGTERM'),
    forceStop: () => void helper.kill('SIGKILL'),
    async release() {
      telemetry?.close();
      helper.kill('SIGKILL');
      await ended;
    },
  };
}
