import { type CaptureFacts, createCaptureEditorWindow } from './capture-editor';
import { findLostWork, resumeLostWork } from './recovery/reopen-editor';

/**
 * Opens a screenshot, together with any lost work on it. If the user continued that work later, it would overwrite
 * newer changes. Returns false if the user keeps another screenshot open.
 */
export async function openScreenshot(
  pngPath: string,
  captureTimestamp?: number,
  facts?: CaptureFacts,
): Promise<boolean> {
  const lostWork = await findLostWork('capture', pngPath);
  return lostWork
    ? (await resumeLostWork(lostWork)) !== null
    : createCaptureEditorWindow(pngPath, captureTimestamp, facts);
}
