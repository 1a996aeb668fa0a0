/** Keeps an editor from replacing what somebody else has saved in its project, as on another Mac that shares the folder. */
import type { CaptureSaveReason } from '#contracts/editing/editor-launch';
import type { OpenCapture } from '../capture-editor';
import { hashEdits, hashEditsIn } from '../capture-manifests';
import { askToReplaceNewerWork } from '../projects/project-dialogs';
import { keepOwnEditsOfPage } from '../recovery/page-sessions';

/** Whether edits may be written to the project of the open screenshot. Its user may have to decide. */
export async function mayReplaceEdits(capture: OpenCapture, reason: CaptureSaveReason): Promise<boolean> {
  const { projectDir, ownEdits, keepsNewerEdits } = capture;
  if (keepsNewerEdits && reason !== 'save') return false;
  const found = projectDir && (await hashEditsIn(projectDir));
  const isNewer = Boolean(found) && !ownEdits.includes(found!);
  if (isNewer && reason === 'discard') return false;
  capture.keepsNewerEdits = isNewer && !(await askToReplaceNewerWork(projectDir!));
  return !capture.keepsNewerEdits;
}

/** To be called before each write: if the application dies during it, either text is this editor's. */
export async function noteOwnEdits(capture: OpenCapture, projectDir: string, text: string, pageId: number) {
  const replaced = await hashEditsIn(projectDir);
  capture.ownEdits = [...(replaced ? [replaced] : []), hashEdits(text)];
  await keepOwnEditsOfPage(pageId, capture.ownEdits);
}
