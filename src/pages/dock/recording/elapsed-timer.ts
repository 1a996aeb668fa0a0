import type { Dock } from '../dock-store';

const TICK_MS = 250;
/** Two pauses within this time are stored as one. */
const LEAST_MARKER_DISTANCE_SECONDS = 0.001;

/** Returns the recorded time in milliseconds, without pauses. */
function getActiveMs({ fields }: Dock): number {
  const { accumulatedActiveMs, stretchStartedAtMs, elapsedTicker } = fields;
  return accumulatedActiveMs + (elapsedTicker === undefined ? 0 : Date.now() - stretchStartedAtMs);
}

const showElapsed = (dock: Dock) => dock.update({ elapsedMs: Math.floor(getActiveMs(dock) / 1000) * 1000 });

export function stopElapsedTicker({ fields }: Dock): void {
  clearInterval(fields.elapsedTicker);
  fields.elapsedTicker = undefined;
}

/** Starts or resumes the timer at the given time. Does nothing if it is already running. */
export function startElapsedTimer(dock: Dock, fromEpochMs = Date.now()): void {
  const { fields } = dock;
  if (fields.elapsedTicker !== undefined) return;
  fields.stretchStartedAtMs = fromEpochMs;
  dock.update({ elapsedMs: Math.floor(fields.accumulatedActiveMs / 1000) * 1000 });
  fields.elapsedTicker = setInterval(() => showElapsed(dock), TICK_MS);
}

export function pauseElapsedTimer(dock: Dock): void {
  dock.fields.accumulatedActiveMs = getActiveMs(dock);
  stopElapsedTicker(dock);
}

export function resetElapsedTimer(dock: Dock): void {
  stopElapsedTicker(dock);
  dock.fields.accumulatedActiveMs = 0;
  dock.fields.stretchStartedAtMs = 0;
  dock.update({ elapsedMs: 0 });
}

/** Stores the position of a pause in the recording. */
export function addSliceMarker(dock: Dock): void {
  const { sliceMarkers } = dock.fields;
  const seconds = getActiveMs(dock) / 1000;
  if (seconds - (sliceMarkers.at(-1) ?? 0) > LEAST_MARKER_DISTANCE_SECONDS) sliceMarkers.push(seconds);
}
