import { appendFile, readFile, rm } from 'node:fs/promises';
import { isJsonObject } from '#contracts/base/json';
import type { CursorData, CursorPoint } from '#contracts/capture/cursor-data';

const SUFFIX = '-cursor.jsonl';
/** Stands where the recording goes on after a pause. */
const RESUMED = 'resumed';

export const isCursorJournal = (filePath: string) => filePath.endsWith(SUFFIX);

/**
 * The cursor's track beside the video of a running recording. The dock saves the whole track at the end. This is for a
 * dock that doesn't live that long: the video alone shows no cursor.
 */
export class CursorJournal {
  readonly #filePath: string;
  #written: Promise<void> = Promise.resolve();

  constructor(videoPath: string, size: { screenWidth: number; screenHeight: number }) {
    this.#filePath = videoPath.replace(/\.[a-z0-9]+$/, SUFFIX);
    this.#append(size);
  }

  add(points: readonly CursorPoint[]): void {
    if (points.length > 0) this.#append(points);
  }

  markResume(): void {
    this.#append(RESUMED);
  }

  delete(): void {
    this.#written = this.#written.then(() => rm(this.#filePath, { force: true })).catch(() => {});
  }

  #append(entry: unknown): void {
    const line = `${JSON.stringify(entry)}\n`;
    // The dock has the track too: a full disk must not disturb it.
    this.#written = this.#written.then(() => appendFile(this.#filePath, line)).catch(() => {});
  }
}

function parseLine(line: string): unknown {
  try {
    return JSON.parse(line);
  } catch {
    // The end may have come in the middle of it.
    return null;
  }
}

export async function readCursorJournal(filePath: string): Promise<CursorData> {
  const positions: CursorPoint[] = [];
  const sliceMarkers: number[] = [];
  let size = {};
  let isResumed = false;
  for (const line of (await readFile(filePath, 'utf8')).split('\n')) {
    const entry = parseLine(line);
    if (entry === RESUMED) isResumed = true;
    if (isJsonObject(entry)) size = entry;
    if (!Array.isArray(entry)) continue;
    if (isResumed) sliceMarkers.push(entry[0].timestamp / 1000);
    isResumed = false;
    positions.push(...entry);
  }
  return { positions, ...size, sliceMarkers };
}
