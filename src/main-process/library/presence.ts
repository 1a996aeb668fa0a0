import { stat } from 'node:fs/promises';
import path from 'node:path';

/**
 * Time limit for a disk's answer: enough for a hard disk to start, but short enough for the rest of the library to
 * wait.
 */
const ANSWER_LIMIT_MS = 3000;

/** The latest request to each volume. Resolves with false if the volume didn't answer in time. */
const turns = new Map<string, Promise<boolean>>();

/** Callbacks for the late answer of each volume that didn't answer in time. */
const lateListeners = new Map<string, Set<() => void>>();

/** Volumes whose last answer was late. */
const lateVolumes = new Set<string>();

/** Returns the volume of a path. Null for the internal disk, which is never waited for. */
const volumeOf = (anyPath: string): string | null => /^\/Volumes\/[^/]+/.exec(anyPath)?.[0] ?? null;

/**
 * Asks a volume about a file or folder, one request at a time. Node.js has four threads for files, and an unreachable
 * network drive blocks one per request, so four of them would stop all file access. Returns null if the volume doesn't
 * answer in time; `onLateAnswer` is called once it does, unless the volume's previous answer was late, too. Such a volume
 * isn't asleep but slow, and a caller that asks again after each late answer would never stop.
 */
export async function askVolume<Answer>(
  anyPath: string,
  question: () => Promise<Answer>,
  onLateAnswer = () => {},
): Promise<Answer | null> {
  const volume = volumeOf(anyPath);
  if (volume === null) return question();

  async function ask(isAnswering: boolean): Promise<{ answer: Answer } | null> {
    if (!isAnswering) {
      lateListeners.get(volume!)?.add(onLateAnswer);
      return null;
    }
    const asked = question().then((answer) => ({ answer }));
    let timer: NodeJS.Timeout | undefined;
    const silence = new Promise<null>((resolve) => {
      timer = setTimeout(resolve, ANSWER_LIMIT_MS, null);
    });
    const inTime = await Promise.race([asked, silence]).finally(() => clearTimeout(timer));
    if (inTime) {
      lateVolumes.delete(volume!);
      return inTime;
    }
    const listeners = new Set([onLateAnswer]);
    lateListeners.set(volume!, listeners);
    const goOn = () => {
      turns.delete(volume!);
      lateListeners.delete(volume!);
      if (lateVolumes.has(volume!)) return;
      lateVolumes.add(volume!);
      for (const listener of listeners) listener();
    };
    asked.then(goOn, goOn);
    return null;
  }

  const turn = (turns.get(volume) ?? Promise.resolve(true)).then(ask);
  turns.set(
    volume,
    turn.then(
      (reply) => reply !== null,
      () => true,
    ),
  );
  return (await turn)?.answer ?? null;
}

/** Whether a path exists. Null if that can't be determined, for instance without access. */
const isThere = (anyPath: string): Promise<boolean | null> =>
  stat(anyPath).then(
    () => true,
    (error: NodeJS.ErrnoException) => (error.code === 'ENOENT' ? false : null),
  );

/** "away" means that the path's disk isn't available, so that the file may come back. */
export type Presence = 'present' | 'gone' | 'away';

async function lookFor(entryPath: string): Promise<Presence> {
  const isEntryThere = await isThere(entryPath);
  if (isEntryThere) return 'present';
  // Reports "gone" only if the parent folder exists. If that is missing, too, its disk may have been removed.
  return isEntryThere === false && (await isThere(path.dirname(entryPath))) ? 'gone' : 'away';
}

/** Checks whether a known file or folder still exists. */
export const findPresence = async (entryPath: string, onLateAnswer?: () => void): Promise<Presence> =>
  (await askVolume(entryPath, () => lookFor(entryPath), onLateAnswer)) ?? 'away';

/** Whether a path is on a disk that is missing or doesn't answer. */
export async function isDiskAway(anyPath: string): Promise<boolean> {
  const volume = volumeOf(anyPath);
  return volume !== null && !(await askVolume(volume, () => isThere(volume)));
}
