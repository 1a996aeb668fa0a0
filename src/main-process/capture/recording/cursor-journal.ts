import { appendFile, readFile } from 'node:fs/promises';
import { isJsonObject } from '#contracts/base/json';
import type { CursorData, CursorPoint } from '#contracts/capture/cursor-data';

const SUFFIX = '-cursor.jsonl';
/** Entry in the journal of cursor positions that marks the end of a pause. */
const RESUMED = 'resumed';

/** Returns the path of the file with the cursor's positions, next to the video. */
export const getJournalPath = (videoPath: string) => videoPath.replace(/(\.[a-z0-9]+)?$/, SUFFIX);

export const isCursorJournal = (filePath: string) => filePath.endsWith(SUFFIX);

/** First line of the cursor journal, which describes the recording. */
interface JournalHead {
  screenWidth: number;
  screenHeight: number;
  /** Wall-clock time of the video's first frame, in milliseconds. */
  startedAtEpochMs: number;
}

/**
 * Keeps the cursor's positions in a file next to the video, which shows no cursor. Only needed if the recording never
 * reaches an editor.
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
    // Ignores write errors such as a full disk, because the dock also has the cursor's positions.
    this.#written = this.#written.then(() => appendFile(this.#filePath, line)).catch(() => {});
  }
}

function parseLine(line: string): unknown {
  try {
    return JSON.parse(line);
  } catch {
    // Skips a damaged line of the cursor journal. The last line may be incomplete after a crash.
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
