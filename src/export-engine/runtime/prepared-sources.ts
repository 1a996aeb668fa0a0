/**
 * Reads media that aren't files in advance, while the person still edits. Errors are ignored, because an export reads
 * missing media itself.
 */
import type { CropRegion } from '#contracts/base/geometry';
import type { ExportScene } from '#contracts/export/export-scene';
import { fetchExportSource, isFilesystemMediaSource, MAX_RENDERER_EXPORT_SOURCE_BYTES } from '../sources/fetch-source';
import { readBoundedResponseArrayBuffer } from '../sources/read-bounded-response';
import { decoderFailureMarks, exportSourceKey } from './decoder-failure-marks';
import { allowsBackgroundWork } from './device';
import { type ExportMode, resolveExportPerformancePolicy } from './performance-policy';

/**
 * Age up to which prepared media may be used: five minutes, inclusive.
 */
const FRESH_MS = 300_000;
const MAX_CAMERA_SOURCES = 8;

interface PreparedSource {
  preparedAtMs: number;
  sourceArrayBuffer: ArrayBuffer;
}

/**
 * There is one slot for the primary video: preparing another source replaces it.
 */
let primary: (PreparedSource & { key: string }) | null = null;
/**
 * The read in progress for that slot. Its promise also serves as identity: a read may store its
 * result only while it is still the one named here.
 */
let primaryRead: { key: string; ended: Promise<void> } | null = null;
/** Camera media that were read in advance, by key, the oldest first. */
const cameras = new Map<string, PreparedSource>();
/**
 * Unfinished camera reads by URL, so that parallel requests for one URL share a read.
 */
const cameraReads = new Map<string, Promise<void>>();

const isFresh = ({ preparedAtMs }: PreparedSource) => Date.now() - preparedAtMs <= FRESH_MS;

/**
 * Returns null for a missing, unsuccessful, oversized or empty response, so callers never cache a
 * buffer without bytes. The age counts from the end of the read, not from its start.
 */
async function readResponse(response: Response | null, label: string, signal: AbortSignal | undefined) {
  if (!response?.ok) return null;
  const limit = { maxBytes: MAX_RENDERER_EXPORT_SOURCE_BYTES, label, signal };
  const sourceArrayBuffer = await readBoundedResponseArrayBuffer(response, limit).catch(() => null);
  return sourceArrayBuffer?.byteLength ? { preparedAtMs: Date.now(), sourceArrayBuffer } : null;
}

export async function prepareVideoEncoderForSource(
  url: string,
  cropRegion: CropRegion | null,
  performanceMode: ExportMode = 'auto',
  signal?: AbortSignal,
): Promise<void> {
  if (!url || isFilesystemMediaSource(url) || !allowsBackgroundWork()) return;
  if (!resolveExportPerformancePolicy(performanceMode).backgroundPreparationEnabled) return;
  const key = exportSourceKey(url, cropRegion);
  // The key includes the crop, so the same video with another crop is read again, and a failure
  // mark applies to that crop alone.
  if (decoderFailureMarks.has(key) || (primary?.key === key && isFresh(primary))) return;
  if (primaryRead?.key === key) return primaryRead.ended;

  // Dropped before the new read starts, so the old buffer isn't held by this cache while another
  // is loading.
  primary = null;
  const ended: Promise<void> = fetchExportSource(url, signal)
    .catch((error) => {
      console.warn('[video-encoder] prepareExport: failed to fetch export source', error);
      return null;
    })
    .then((response) => readResponse(response, 'Background export source', signal))
    .then((prepared) => {
      // True if another source or a clear came in between; the result is then discarded. The
      // comparison works because promise callbacks run only after the assignment of primaryRead
      // below.
      if (primaryRead?.ended !== ended) return;
      primaryRead = null;
      primary = prepared && { ...prepared, key };
    });
  primaryRead = { key, ended };
  return ended;
}

/** Returns media that were read in advance, and removes them from the cache. */
export function takePreparedSource(key: string): ArrayBuffer | null {
  // The slot is emptied even if the key doesn't match or the entry is too old, so a prepared
  // buffer is handed out at most once.
  const prepared = primary;
  primary = null;
  return prepared?.key === key && isFresh(prepared) ? prepared.sourceArrayBuffer : null;
}

/** Clears the media that were read in advance, because the project's first video has changed. */
export function clearVideoEncoderSourceCaches(): void {
  primary = null;
  // Doesn't stop a running read, but makes it fail its identity check and store nothing.
  primaryRead = null;
}

function pruneCameraSources(): void {
  let [count, bytes] = [0, 0];
  // Goes from newest to oldest over a copy, so that the limits hit the oldest entries first. With
  // nine fresh, small sources, the ninth visited is the oldest and is deleted. Deleted entries
  // still count towards both totals, so once the byte limit is passed, everything older goes too.
  for (const [url, prepared] of [...cameras].reverse()) {
    count++;
    bytes += prepared.sourceArrayBuffer.byteLength;
    if (!isFresh(prepared) || count > MAX_CAMERA_SOURCES || bytes > MAX_RENDERER_EXPORT_SOURCE_BYTES) {
      cameras.delete(url);
    }
  }
}

/**
 * Unlike the primary source, a camera source stays cached after it is found, so it can be found
 * again until it expires or is pushed out.
 */
export function findPreparedCameraSource(url: string): ArrayBuffer | null {
  pruneCameraSources();
  return cameras.get(url)?.sourceArrayBuffer ?? null;
}

/**
 * Runs without a pause up to the entry in cameraReads, so a duplicate URL in the same batch finds
 * the first read and joins it.
 */
async function prepareCameraSource(url: string, signal: AbortSignal | undefined): Promise<void> {
  if (findPreparedCameraSource(url)) return;
  if (cameraReads.has(url)) return cameraReads.get(url);
  const read: Promise<void> = fetchExportSource(url, signal)
    .catch(() => null)
    .then((response) => readResponse(response, 'Background camera source', signal))
    .then((prepared) => {
      if (cameraReads.get(url) !== read) return;
      cameraReads.delete(url);
      if (prepared) cameras.set(url, prepared);
      // Enforces the limits right after an insertion, not just at the next lookup.
      pruneCameraSources();
    });
  cameraReads.set(url, read);
  return read;
}

export async function prepareVideoEncoderCameraSources(
  urls: readonly string[],
  decoderMode: ExportScene['exportDecoderMode'] = 'auto',
  signal?: AbortSignal,
): Promise<void> {
  if (decoderMode === 'force-html-seek-capture' || !allowsBackgroundWork()) return;
  const wanted = urls.filter((url) => url && !isFilesystemMediaSource(url));
  await Promise.all(wanted.map((url) => prepareCameraSource(url, signal)));
}

export function clearPreparedCameraSources(): void {
  cameras.clear();
  // Reads still running no longer find themselves in this map and drop their results.
  cameraReads.clear();
}
