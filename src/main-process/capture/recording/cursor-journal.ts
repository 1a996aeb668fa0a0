import { appendFile, readFile } from 'node:fs/promises';
import { isJsonObject } from '#contracts/base/json';
import type { CursorData, CursorPoint } from '#contracts/capture/cursor-data';

const SUFFIX = '-cursor.jsonl';
/** Stands where the recording goes on after a pause. */
const RESUMED = 'resumed';

/** Beside the video, whose name may lack its extension. */
export const getJournalPath = (videoPath: string) => videoPath.replace(/(\.[a-z0-9]+)?$/, SUFFIX);

export const isCursorJournal = (filePath: string) => filePath.endsWith(SUFFIX);

/** What the first line says of the recording. */
interface JournalHead {
  screenWidth: number;
  screenHeight: number;
  /** When the video's first picture was taken, in wall-clock milliseconds. */
  startedAtEpochMs: number;
}

/**
 * The cursor's track beside its video, which alone shows no cursor. The dock hands the whole track to the editor at the
 * end. This is for a recording that doesn't get that far, and stays until an editor's session holds it.
 */
export class CursorJournal {
  readonly #filePath: string;
  #written: Promise<void> = Promise.resolve();
  #isEmpty = true;

  constructor(videoPath: string) {
    this.#filePath = getJournalPath(videoPath);
  }

  add(points: readonly CursorPoint[], head: JournalHead): void {
    if (points.length === 0) return;
    if (this.#isEmpty) this.#append(head);
    this.#isEmpty = false;
    this.#append(points);
  }

  markResume(): void {
    this.#append(RESUMED);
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
    // A crash may have cut the last line short.
    return null;
  }
}

export async function readCursorJournal(
  filePath: string,
): Promise<{ track: CursorData; startedAtEpochMs: number | undefined }> {
  const positions: CursorPoint[] = [];
  const sliceMarkers: number[] = [];
  let head: Partial<JournalHead> = {};
  let isResumed = false;
  for (const line of (await readFile(filePath, 'utf8')).split('\n')) {
    const entry = parseLine(line);
    if (entry === RESUMED) isResumed = true;
    if (isJsonObject(entry)) head = entry;
    if (!Array.isArray(entry)) continue;
    if (isResumed) sliceMarkers.push(entry[0].timestamp / 1000);
    isResumed = false;
    positions.push(...entry);
  }
  const { startedAtEpochMs, ...size } = head;
  return { track: { positions, ...size, sliceMarkers }, startedAtEpochMs };
}
