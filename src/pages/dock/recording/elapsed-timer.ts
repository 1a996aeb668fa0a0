import type { Dock } from '../dock-store';

const TICK_MS = 250;
/** Two pauses this close are one place in the recording. */
const LEAST_MARKER_DISTANCE_SECONDS = 0.001;

/** How long the recording has run, without its pauses. */
function getActiveMs({ fields }: Dock): number {
  const { accumulatedActiveMs, stretchStartedAtMs, elapsedTicker } = fields;
  return accumulatedActiveMs + (elapsedTicker === undefined ? 0 : Date.now() - stretchStartedAtMs);
}

const showElapsed = (dock: Dock) => dock.update({ elapsedMs: Math.floor(getActiveMs(dock) / 1000) * 1000 });

export function stopElapsedTicker({ fields }: Dock): void {
  clearInterval(fields.elapsedTicker);
  fields.elapsedTicker = undefined;
}

/** Counts from a moment of the wall clock on; nothing happens if it counts already. */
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

/** Remembers where in the recording it was paused. */
export function addSliceMarker(dock: Dock): void {
  const { sliceMarkers } = dock.fields;
  const seconds = getActiveMs(dock) / 1000;
  if (seconds - (sliceMarkers.at(-1) ?? 0) > LEAST_MARKER_DISTANCE_SECONDS) sliceMarkers.push(seconds);
}
