/**
 * Prevents an editor from overwriting edits that were saved elsewhere, for instance on another Mac that shares the
 * folder.
 */
import type { CaptureSaveReason } from '#contracts/editing/editor-launch';
import type { OwnProject } from '../capture-editor';
import { type EditsWrite, hashEditsIn } from '../capture-manifests';
import { askToReplaceNewerWork } from '../projects/project-dialogs';
import { keepOwnEditsOfPage } from '../recovery/page-sessions';

/** Whether the editor may overwrite the edits in its project. Asks the user if there are newer ones. */
export async function mayReplaceEdits(project: OwnProject, reason: CaptureSaveReason | 'save'): Promise<boolean> {
  if (project.keepsNewerEdits && reason !== 'save') return false;
  const found = await hashEditsIn(project.dir);
  const isNewer = found !== null && !project.ownEdits.includes(found);
  if (isNewer && reason === 'discard') return false;
  project.keepsNewerEdits = isNewer && !(await askToReplaceNewerWork(project.dir));
  return !project.keepsNewerEdits;
}

/** Stores the hashes of an editor's own edits before each write, to recognise them after a crash. */
export async function storeOwnEditHashes(project: OwnProject, { replaced, written }: EditsWrite, pageId: number) {
  project.ownEdits = [...(replaced ? [replaced] : []), written];
  await keepOwnEditsOfPage(pageId, project.ownEdits);
}
