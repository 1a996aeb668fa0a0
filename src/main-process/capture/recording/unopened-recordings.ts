/**
 * Offers the user recordings that never reached an editor, because the dock crashed or the application quit or signed
 * out first.
 */
import { rm } from 'node:fs/promises';
import path from 'node:path';
import { isDiskFull } from '#contracts/base/is-disk-full';
import { appState } from '../../app-state';
import { hasSoundTrack } from '../../read-video';
import { services } from '../../services';
import type { UnopenedRecording } from '../../services/recording';
import { readCursorJournal } from './cursor-journal';
import {
  findUnopenedRecordings,
  namedAtMs,
  SCREEN_VIDEO,
  saveRecordingData,
  type UnopenedRecordingFiles,
  untilWritten,
} from './recordings-folder';

/**
 * Restores the cursor's positions and other data of a recording that never reached an editor. Throws if the disk is
 * full, so that a later start can try again.
 */
async function restoreRecordingDetails(
  journalPath: string,
  cameraPath: string | undefined,
): Promise<Partial<UnopenedRecording>> {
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
    if (isDiskFull(error)) throw error;
    console.error(`[recording] The cursor track ${journalPath} could not be restored:`, error);
    return {};
  }
}

async function offerRecording({ videoPaths, cameraPaths, journalPath }: UnopenedRecordingFiles): Promise<void> {
  const videoPath = videoPaths[0]!;
  // Uses the last file, which is the original. A "-normalized" copy comes before it and may be incomplete.
  const cameraPath = cameraPaths.at(-1);
  await services.editorRecovery.offerRecording({
    videoPath,
    ...(videoPaths.length > 1 && { videoPaths }),
    hasMicAudio: await hasSoundTrack(videoPath),
    ...(cameraPath && { cameraPath }),
    ...(journalPath && (await restoreRecordingDetails(journalPath, cameraPath))),
  });
  if (journalPath) await rm(journalPath, { force: true });
}

async function offerAll(): Promise<void> {
  await untilWritten(SCREEN_VIDEO);
  for (const recording of await findUnopenedRecordings()) {
    await offerRecording(recording).catch((error) =>
      console.error(`[recording] The unfinished recording ${recording.videoPaths[0]} could not be offered:`, error),
    );
  }
}

let lastSearch = Promise.resolve();

/**
 * Offers the user recordings that never reached an editor, when the dock's page starts. Only one search runs at a time.
 * Never throws.
 */
export function offerUnopenedRecordings(): Promise<void> {
  if (appState.areRecoveryLeasesKnown) lastSearch = lastSearch.then(offerAll);
  return lastSearch;
}
