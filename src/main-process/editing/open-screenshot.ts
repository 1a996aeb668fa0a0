import { type CaptureFacts, createCaptureEditorWindow } from './capture-editor';
import { findLostWork, resumeLostWork } from './recovery/reopen-editor';

/**
 * Opens a screenshot, with the work on it that was lost: continued later, that would replace whatever is done now. False
 * when the user keeps the editor that is open.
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
