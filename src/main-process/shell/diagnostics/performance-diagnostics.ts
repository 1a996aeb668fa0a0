/*
 * Answers the pages' requests about performance and puts the diagnosis snapshot together. The
 * state itself lives in the neighbouring modules, which collect events on graphics, power and
 * media, while memory, processes and displays are queried at the time of the request. Messages
 * from pages go the other way: they start or end captures and deliver recorder samples.
 */
import { cpus } from 'node:os';
import path from 'node:path';
import { app, type ProcessMetric, screen } from 'electron';
import type {
  PerformanceDiagnosisSnapshot,
  ProcessPerformanceMetrics,
  ProcessRecord,
} from '#contracts/application/diagnostics';
import { isMac, platform } from '../../platform';
import { refreshTimeZone } from '../../time-zone';
import { getFileRangeMetricsSnapshot } from '../files/file-range-metrics';
import { registerIpc, registerIpcEvent } from '../ipc/register-ipc';
import { gpuDiagnosticEvents, latestGpuFeatureStatus } from './gpu-diagnostics';
import { getRecentLocalDiagnostics } from './local-diagnostics';
import { setEditorPerformanceCaptureActive } from './performance-captures';
import { getPowerState } from './power-state';
import { acceptRecorderPerformanceSample, consumeRecorderPerformanceSamples } from './recorder-samples';
import { sampleSystemCpuPercent } from './system-cpu';

/**
 * Flattens Electron's nested figures into a record whose names carry the units. Electron gives the
 * memory sizes in kilobytes, so nothing is converted.
 */
const describeProcess = ({
  pid,
  type,
  name,
  serviceName,
  creationTime,
  cpu,
  memory,
}: ProcessMetric): ProcessRecord => ({
  pid,
  type,
  name,
  serviceName,
  creationTime,
  cpuPercent: cpu.percentCPUUsage,
  idleWakeupsPerSecond: cpu.idleWakeupsPerSecond,
  workingSetSizeKb: memory.workingSetSize,
  peakWorkingSetSizeKb: memory.peakWorkingSetSize,
  privateBytesKb: memory.privateBytes,
  // Null, because Electron doesn't report this value.
  swappedOutKb: null,
});

async function getProcessMetrics(): Promise<ProcessPerformanceMetrics> {
  const main = await process.getProcessMemoryInfo();
  // Allows missing values, because the available ones depend on the system, although the types say otherwise.
  const { total, free, fileBacked, purgeable, swapTotal, swapFree } = process.getSystemMemoryInfo();
  // Missing values become null, so that each field is present in the answer and "unknown" can't be
  // mistaken for 0.
  return {
    main,
    system: {
      total,
      free,
      fileBacked: fileBacked ?? null,
      purgeable: purgeable ?? null,
      swapTotal: swapTotal ?? null,
      swapFree: swapFree ?? null,
    },
    processes: app.getAppMetrics().map(describeProcess),
  };
}

/**
 * Waits twice: first for the process metrics, and at the end for the local diagnostics, which come
 * after all pending work on their files. The values between them are taken in one go, so they
 * belong to the same moment, but `capturedAtIso` can be earlier than the answer.
 */
async function getDiagnosisSnapshot(): Promise<PerformanceDiagnosisSnapshot> {
  const { main, system, processes } = await getProcessMetrics();
  const processors = cpus();
  // Taking a snapshot has a side effect: the processor load covers the time since the previous
  // snapshot and starts a new interval. The first one therefore gives null, and a second one 10
  // seconds later gives the load of those 10 seconds. The feature status is queried directly if no
  // update has come yet, and `infoUpdateReceived` tells which of the two it is.
  return {
    capturedAtIso: new Date().toISOString(),
    environment: {
      appVersion: app.getVersion(),
      runtimeVersion: process.versions.electron ?? null,
      webEngineVersion: process.versions.chrome ?? null,
      macOSVersion: isMac() ? process.getSystemVersion() : null,
      platform: platform(),
      architecture: process.arch,
      cpuModel: processors[0]?.model ?? null,
      logicalCoreCount: processors.length,
    },
    gpu: {
      hardwareAccelerationEnabled: app.isHardwareAccelerationEnabled(),
      infoUpdateReceived: latestGpuFeatureStatus !== null,
      featureStatus: latestGpuFeatureStatus ?? { ...app.getGPUFeatureStatus() },
    },
    system: {
      cpuPercent: sampleSystemCpuPercent(),
      ...getPowerState(),
      memory: {
        totalKb: system.total,
        freeKb: system.free,
        fileBackedKb: system.fileBacked,
        purgeableKb: system.purgeable,
      },
      displays: screen.getAllDisplays().map(({ size, scaleFactor, displayFrequency }) => ({
        width: size.width,
        height: size.height,
        scaleFactor,
        refreshRate: displayFrequency,
      })),
    },
    mainProcess: { privateKb: main.private, residentSetKb: main.residentSet },
    processes,
    gpuEvents: [...gpuDiagnosticEvents],
    localDiagnostics: await getRecentLocalDiagnostics(),
  };
}

/**
 * Refreshes the time zone before reading the date, because the parts of the name are in local
 * time.
 */
function getDiagnosisDefaultPath(): string {
  refreshTimeZone();
  const now = new Date();
  // Months count from 0, so February is 1 + 1 = 2 and becomes "02" below. With fixed widths and
  // the year first, names sort by time.
  const parts = [now.getMonth() + 1, now.getDate(), now.getHours(), now.getMinutes(), now.getSeconds()];
  const time = [now.getFullYear(), ...parts.map((part) => String(part).padStart(2, '0'))].join('-');
  return path.join(app.getPath('downloads'), `Lumarek-Performance-Diagnosis-${time}.json`);
}

/** Handles an editor's requests during a performance capture. */
export function registerPerformanceChannels(): void {
  // Messages get no answer, and the sample is checked by the function that receives it. The
  // channels registered with `registerIpc` below return their function's result to the page.
  registerIpcEvent('performance:recorder-sample', (_event, sample) => acceptRecorderPerformanceSample(sample));
  // The sender itself is the key of the capture, so a page can start or end only its own.
  registerIpcEvent('performance:editor-capture-active', ({ sender }, active) =>
    setEditorPerformanceCaptureActive(sender, Boolean(active)),
  );
  registerIpc('performance:consume-recorder-samples', consumeRecorderPerformanceSamples);
  registerIpc('performance:file-range-metrics', getFileRangeMetricsSnapshot);
  registerIpc('performance:process-metrics', getProcessMetrics);
  registerIpc('performance:diagnosis-snapshot', getDiagnosisSnapshot);
  registerIpc('performance:diagnosis-default-path', getDiagnosisDefaultPath);
}
