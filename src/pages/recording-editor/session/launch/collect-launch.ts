import type { RecordingEditorLaunchPayload } from '#contracts/editing/editor-launch';
import { offeredBridge } from '#page-services/page-bridge';
import { type RecordingFiles, readRecordingFiles } from './recording-files';

interface CollectedLaunch {
  payload: Promise<RecordingEditorLaunchPayload | null>;
  /** Null for anything but a fresh recording. */
  files: Promise<RecordingFiles | null>;
}

let collected: CollectedLaunch | null = null;

async function collectPayload(): Promise<RecordingEditorLaunchPayload | null> {
  const text = await offeredBridge().consumePendingEditorData?.();
  return text ? JSON.parse(text) : null;
}

async function readFiles(collecting: CollectedLaunch['payload']): Promise<RecordingFiles | null> {
  const payload = await collecting;
  const isFresh = payload && !payload.recoveryMode && 'videoFilePath' in payload;
  return isFresh ? readRecordingFiles(payload) : null;
}

function collect(): CollectedLaunch {
  const payload = collectPayload();
  const files = readFiles(payload);
  // They can fail before the editor has loaded, which hears of it when it awaits them.
  for (const promise of [payload, files]) promise.catch(() => {});
  return { payload, files };
}

/** Begins before the editor has loaded, which then finds its recording read and the first frame decoded. */
export function collectLaunchEarly(): void {
  collected = collect();
}

/** What the window was created for. The main process gives it out once each time that the page loads. */
export function takeLaunch(): CollectedLaunch {
  const launch = collected ?? collect();
  collected = null;
  return launch;
}
