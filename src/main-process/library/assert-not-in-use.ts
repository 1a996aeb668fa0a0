import { services } from '../services';

/** An editor plays from the files where they lie, and could not save its work without them. */
export async function assertNotInUse(entryPath: string, noun: 'project' | 'file'): Promise<void> {
  const use = await services.editorRecovery.findUseOfPath(entryPath);
  if (use === 'open') throw new Error(`This ${noun} is open in an editor. Close the editor, then try again.`);
  if (use === 'recoverable') {
    throw new Error(`This ${noun} has unsaved changes waiting in the dock. Continue or discard them, then try again.`);
  }
}
