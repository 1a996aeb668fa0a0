/**
 * An editor's recovery session holds its recording from the hand-over on, and deletes it at its end. A screen video
 * that no session holds has therefore never reached an editor: its dock has died, or has gone with a quit or a sign-out.
 */
import { rm, stat } from 'node:fs/promises';
import path from 'node:path';
import { appState } from '../../app-state';
import { hasSoundTrack } from '../../has-sound-track';
import { services } from '../../services';
import type { UnopenedRecording } from '../../services/recording';
import { isCursorJournal, readCursorJournal } from './cursor-journal';
import { isStale, listUnusedRecordings, saveRecordingData, untilWritten } from './recordings-folder';

const SCREEN_VIDEO = /^(sck|recording)-\d+$/;
const CAMERA_VIDEO = /^camera-\d+$/;
/** The camera's file is named once the screen's recorder has started. */
const LATEST_CAMERA_START_MS = 15_000;

const namedAtMs = (name: string) => Number(name.split('-')[1]);

/** A recorder that dies as it begins a file leaves it empty, and no editor could open the others with it. */
async function keepWritten(files: string[]): Promise<string[]> {
  const sizes = await Promise.all(files.map(async (file) => (await stat(file)).size));
  return files.filter((_, index) => sizes[index]! > 0);
}

/** What the dock would have told the editor. The video is worth having without it. */
async function restoreFacts(journalPath: string, cameraPath: string | undefined): Promise<Partial<UnopenedRecording>> {
  try {
    const { track, startedAtEpochMs } = await readCursorJournal(journalPath);
    const cameraStartOffsetSeconds =
      cameraPath !== undefined && startedAtEpochMs !== undefined
        ? Math.max(0, (namedAtMs(path.parse(cameraPath).name) - startedAtEpochMs) / 1000)
        : undefined;
    return {
      cursorPath: await saveRecordingData('cursor', JSON.stringify(track)),
      ...(cameraStartOffsetSeconds !== undefined && { cameraStartOffsetSeconds }),
    };
  } catch (error) {
    console.error(`[recording] The cursor track ${journalPath} could not be restored:`, error);
    return {};
  }
}

async function offerRecording(screenFiles: string[], cameraFiles: string[]): Promise<void> {
  const videoPaths = await keepWritten(screenFiles.filter((file) => !isCursorJournal(file)));
  const [videoPath] = videoPaths;
  if (videoPath === undefined || (await isStale(screenFiles))) return;
  // A normalised copy beside the recorded file is unfinished, and sorts before it.
  const cameraPath = (await keepWritten(cameraFiles)).at(-1);
  const journalPath = screenFiles.find(isCursorJournal);
  await services.editorRecovery.offerRecording({
    videoPath,
    ...(videoPaths.length > 1 && { videoPaths }),
    hasMicAudio: await hasSoundTrack(videoPath),
    ...(cameraPath && { cameraPath }),
    ...(journalPath && (await restoreFacts(journalPath, cameraPath))),
  });
  if (journalPath) await rm(journalPath, { force: true });
}

async function offerAll(): Promise<void> {
  await untilWritten(SCREEN_VIDEO);
  const recordings = await listUnusedRecordings();
  const videos = [...recordings.keys()]
    .filter((name) => SCREEN_VIDEO.test(name) || CAMERA_VIDEO.test(name))
    // Both can be named in the same millisecond.
    .sort((one, other) => namedAtMs(one) - namedAtMs(other) || other.localeCompare(one));
  for (const [index, name] of videos.entries()) {
    if (!SCREEN_VIDEO.test(name)) continue;
    const next = videos[index + 1] ?? '';
    const isItsCamera = CAMERA_VIDEO.test(next) && namedAtMs(next) - namedAtMs(name) < LATEST_CAMERA_START_MS;
    await offerRecording(recordings.get(name)!, isItsCamera ? recordings.get(next)! : []).catch((error) =>
      console.error(`[recording] The unfinished recording ${name} could not be offered:`, error),
    );
  }
}

let lastSearch = Promise.resolve();

/** For a dock whose page begins. One search at a time, so that nothing is offered twice. Never fails. */
export function offerUnopenedRecordings(): Promise<void> {
  if (appState.areRecoveryLeasesKnown) lastSearch = lastSearch.then(offerAll);
  return lastSearch;
}
