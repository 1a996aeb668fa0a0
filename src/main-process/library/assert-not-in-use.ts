import { services } from '../services';

/** Throws if an editor or export uses the files. An editor couldn't save its work without them. */
export async function assertNotInUse(entryPath: string, noun: 'project' | 'file'): Promise<void> {
  if (services.exports.isBeingExported(entryPath)) {
    throw new Error(`This ${noun} is being exported or shared. Wait until that has finished, then try again.`);
  }
  const use = await services.editorRecovery.findUseOfPath(entryPath);
  if (use === 'open') throw new Error(`This ${noun} is open in an editor. Close the editor, then try again.`);
  if (use === 'resumable') {
    throw new Error(`This ${noun} has unsaved changes. Open it to continue or discard them, then try again.`);
  }
  if (use === 'recoverable') {
    throw new Error(`This ${noun} has unsaved changes waiting in the dock. Continue or discard them, then try again.`);
  }
}
