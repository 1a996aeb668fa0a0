/*
 * Asks the user for a project folder and opens an editor window for it unless the dialog is
 * cancelled.
 */
import { getPageBridge, hasPageBridge } from '#page-services/page-bridge';

export async function openProject(): Promise<void> {
  if (!hasPageBridge()) return;
  const bridge = getPageBridge();
  const { canceled, projectDir } = await bridge.openProjectDialog();
  if (!canceled && projectDir) await bridge.openEditorWindow(JSON.stringify({ projectDir }));
}
