/*
 * Keeps what Electron reports about graphics in memory: a copy of the latest feature status and a
 * short list of events. Both listeners add to the list through one function, which holds it at 20
 * entries. Call startGpuDiagnostics once, because a second call would add the listeners again and
 * record each event twice.
 */
import { app } from 'electron';
import type { GpuDiagnosticEvent, GpuFeatureStatus } from '#contracts/application/diagnostics';

const MAX_GPU_DIAGNOSTIC_EVENTS = 20;

/** Null until Electron first reports the state of the graphics features. */
export let latestGpuFeatureStatus: GpuFeatureStatus | null = null;

/** The latest events about graphics, the oldest first. */
export const gpuDiagnosticEvents: GpuDiagnosticEvent[] = [];

function pushGpuDiagnosticEvent(event: GpuDiagnosticEvent): void {
  gpuDiagnosticEvents.push(event);
  if (gpuDiagnosticEvents.length > MAX_GPU_DIAGNOSTIC_EVENTS) gpuDiagnosticEvents.shift();
}

export function startGpuDiagnostics(): void {
  app.on('gpu-info-update', () => {
    latestGpuFeatureStatus = { ...app.getGPUFeatureStatus() };
    pushGpuDiagnosticEvent({ atIso: new Date().toISOString(), kind: 'info-update' });
  });
  app.on('child-process-gone', (_event, { type, reason, exitCode }) => {
    // Electron emits this event for other kinds of child processes, too.
    if (type !== 'GPU') return;
    pushGpuDiagnosticEvent({ atIso: new Date().toISOString(), kind: 'process-gone', reason, exitCode });
  });
}
