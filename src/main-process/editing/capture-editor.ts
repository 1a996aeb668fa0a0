import path from 'node:path';
import { probePngDimensions } from '../png-file';
import type { EditorWindowService } from '../services';
import { registerManagedRoot } from '../shell/managed-paths';
import { closeEditorWindow, openEditorWindow } from './editor-windows';

/** Opens a screenshot in the capture editor, in place of the one that is open if its user agrees. */
export const createCaptureEditorWindow: EditorWindowService['createCaptureEditorWindow'] = async (
  pngPath,
  captureTimestamp,
  options = {},
) => {
  if (!(await closeEditorWindow('capture'))) return false;
  await registerManagedRoot(path.dirname(pngPath));
  openEditorWindow('capture', {
    ...options,
    pngPath,
    pngDimensions: await probePngDimensions(pngPath),
    ...(captureTimestamp !== undefined && { captureTimestamp }),
    manifest: null,
    startWithSystemWallpaper: false,
  });
  return true;
};
