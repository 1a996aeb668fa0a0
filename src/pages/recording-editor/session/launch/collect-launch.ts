import type { RecordingEditorLaunchPayload } from '#contracts/editing/editor-launch';
import { offeredBridge } from '#page-services/page-bridge';
import { type RecordingFiles, readRecordingFiles } from './recording-files';

interface CollectedLaunch {
  payload: Promise<RecordingEditorLaunchPayload | null>;
  /** Contents of a new recording. Null for projects and recovered work. */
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
  // Prevents the browser from reporting errors as unhandled before the editor awaits these promises.
  for (const promise of [payload, files]) promise.catch(() => {});
  return { payload, files };
}

/** Starts to read the launch data and the recording while the editor's code is still loading. */
export function collectLaunchEarly(): void {
  collected = collect();
}

/** Returns the data that the window was opened with. The main process provides the data only once per page load. */
export function takeLaunch(): CollectedLaunch {
  const launch = collected ?? collect();
  collected = null;
  return launch;
}
