/** Keeps an editor from replacing what somebody else has saved in its project, as on another Mac that shares the folder. */
import type { CaptureSaveReason } from '#contracts/editing/editor-launch';
import type { OpenCapture } from '../capture-editor';
import { type EditsWrite, hashEditsIn } from '../capture-manifests';
import { askToReplaceNewerWork } from '../projects/project-dialogs';
import { keepOwnEditsOfPage } from '../recovery/page-sessions';

/** Whether edits may be written to the project of the open screenshot. Its user may have to decide. */
export async function mayReplaceEdits(capture: OpenCapture, reason: CaptureSaveReason): Promise<boolean> {
  const { projectDir, ownEdits, keepsNewerEdits } = capture;
  if (projectDir === null) return true;
  if (keepsNewerEdits && reason !== 'save') return false;
  const found = await hashEditsIn(projectDir);
  const isNewer = found !== null && !ownEdits.includes(found);
  if (isNewer && reason === 'discard') return false;
  capture.keepsNewerEdits = isNewer && !(await askToReplaceNewerWork(projectDir));
  return !capture.keepsNewerEdits;
}

/** To be called before each write. */
export async function noteOwnEdits(capture: OpenCapture, { replaced, written }: EditsWrite, pageId: number) {
  capture.ownEdits = [...(replaced ? [replaced] : []), written];
  await keepOwnEditsOfPage(pageId, capture.ownEdits);
}
