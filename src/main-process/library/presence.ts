import { stat } from 'node:fs/promises';
import path from 'node:path';

/** Long enough for a disk that has to start turning, and short enough to wait for the rest of the library. */
const ANSWER_LIMIT_MS = 3000;

/** By volume: whether it still answers once the questions before have had their turn. */
const turns = new Map<string, Promise<boolean>>();

/** Null for the machine's own disk, on which everything waits anyway. */
const volumeOf = (anyPath: string): string | null => /^\/Volumes\/[^/]+/.exec(anyPath)?.[0] ?? null;

/**
 * Asks a volume about a file or folder of its own, one question at a time. Node has four threads for files, and a network
 * drive that is out of reach holds one for each question: four of them would stop every write. Null while the volume
 * leaves a question unanswered; `onLateAnswer` is called when it answers this one after all.
 */
export async function askVolume<Answer>(
  anyPath: string,
  question: () => Promise<Answer>,
  onLateAnswer = () => {},
): Promise<Answer | null> {
  const volume = volumeOf(anyPath);
  if (volume === null) return question();

  async function ask(isAnswering: boolean): Promise<{ answer: Answer } | null> {
    if (!isAnswering) return null;
    const asked = question().then((answer) => ({ answer }));
    let timer: NodeJS.Timeout | undefined;
    const silence = new Promise<null>((resolve) => {
      timer = setTimeout(resolve, ANSWER_LIMIT_MS, null);
    });
    const inTime = await Promise.race([asked, silence]).finally(() => clearTimeout(timer));
    if (inTime) return inTime;
    const goOn = () => {
      turns.delete(volume!);
      onLateAnswer();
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

/** Null when nobody can tell, as where access is refused. */
const isThere = (anyPath: string): Promise<boolean | null> =>
  stat(anyPath).then(
    () => true,
    (error: NodeJS.ErrnoException) => (error.code === 'ENOENT' ? false : null),
  );

/** "away" is on a disk that can't be reached, and may come back with it. */
type Presence = 'present' | 'gone' | 'away';

async function lookFor(entryPath: string): Promise<Presence> {
  const isEntryThere = await isThere(entryPath);
  if (isEntryThere) return 'present';
  // A disk that was taken out has taken the folder along.
  return isEntryThere === false && (await isThere(path.dirname(entryPath))) ? 'gone' : 'away';
}

/** Whether a file or folder that was once there still is. */
export const findPresence = async (entryPath: string, onLateAnswer?: () => void): Promise<Presence> =>
  (await askVolume(entryPath, () => lookFor(entryPath), onLateAnswer)) ?? 'away';

/** Whether a path lies on a disk that is away, or doesn't answer. */
export async function isDiskAway(anyPath: string): Promise<boolean> {
  const volume = volumeOf(anyPath);
  return volume !== null && !(await askVolume(volume, () => isThere(volume)));
}
