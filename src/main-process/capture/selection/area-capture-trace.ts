import { appState } from '../../app-state';

const isTracing = () => appState.isDev || process.env.LUMAREK_DEBUG_AREA_CAPTURE === '1';

let lastTraceId = 0;
const startedAtMs = new Map<number, number>();

/** Id under which the steps after the latest area shortcut are logged, until the area overlay takes it over. */
export const pendingAreaShortcut = { traceId: null as number | null };

/** Logs the time of each step of an area capture, from the shortcut to the saved file. */
export function traceAreaCapture(traceId: number, event: string, details?: object): void {
  if (!isTracing()) return;
  const start = startedAtMs.get(traceId);
  const elapsedMs = start === undefined ? 0 : performance.now() - start;
  const suffix = details ? ` ${JSON.stringify(details)}` : '';
  console.log(`[area-capture:${traceId}] ${event} +${elapsedMs.toFixed(1)}ms${suffix}`);
}

export function startAreaCaptureTrace(event: string): number {
  lastTraceId += 1;
  if (isTracing()) startedAtMs.set(lastTraceId, performance.now());
  traceAreaCapture(lastTraceId, event);
  return lastTraceId;
}

export function finishAreaCaptureTrace(traceId: number, event: string, details?: object): void {
  traceAreaCapture(traceId, event, details);
  startedAtMs.delete(traceId);
}
