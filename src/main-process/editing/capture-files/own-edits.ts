/** Keeps an editor from replacing what somebody else has saved in its project, as on another Mac that shares the folder. */
import type { CaptureSaveReason } from '#contracts/editing/editor-launch';
import type { OwnProject } from '../capture-editor';
import { type EditsWrite, hashEditsIn } from '../capture-manifests';
import { askToReplaceNewerWork } from '../projects/project-dialogs';
import { keepOwnEditsOfPage } from '../recovery/page-sessions';

/** Whether edits may be written to the project of the open screenshot. Its user may have to decide. */
export async function mayReplaceEdits(project: OwnProject, reason: CaptureSaveReason | 'save'): Promise<boolean> {
  if (project.keepsNewerEdits && reason !== 'save') return false;
  const found = await hashEditsIn(project.dir);
  const isNewer = found !== null && !project.ownEdits.includes(found);
  if (isNewer && reason === 'discard') return false;
  project.keepsNewerEdits = isNewer && !(await askToReplaceNewerWork(project.dir));
  return !project.keepsNewerEdits;
}

/** To be called before each write. */
export async function noteOwnEdits(project: OwnProject, { replaced, written }: EditsWrite, pageId: number) {
  project.ownEdits = [...(replaced ? [replaced] : []), written];
  await keepOwnEditsOfPage(pageId, project.ownEdits);
}
