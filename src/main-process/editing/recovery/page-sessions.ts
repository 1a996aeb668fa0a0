/** Which editor page writes into which recovery session. */
import type { EditorKind, RecoveryGeneration } from '#contracts/editing/editor-launch';
import type { SavedEdits } from '../capture-manifests';
import type { RecoveredSession } from '../editor-windows';
import { editorRecoveryManager, type RecoveryLaunch } from './recovery-manager';

export interface RecoveryBinding {
  sessionId: string;
  kind: EditorKind;
  /** The checkpoint that the page was opened from, until it has shown that it can live with it. */
  generation: RecoveryGeneration | null;
}

export const editorRecoveryByPage = new Map<number, RecoveryBinding>();

/** A capture editor is given the manifest in its checkpoint, a recording editor the whole of it. */
export function toRecoveredSession(launch: RecoveryLaunch): RecoveredSession {
  const { sessionId, kind, generation, checkpointJson, ownEdits } = launch;
  const checkpoint = checkpointJson === null ? null : JSON.parse(checkpointJson);
  if (kind === 'recording') return { sessionId, generation, checkpoint };
  return {
    sessionId,
    generation,
    checkpoint: (checkpoint?.kind === 'capture' && checkpoint.manifest) || null,
    ownEdits,
  };
}

/** What a page has open, by its last save. Null for a page without a session. */
export function getBaseOfPage(pageId: number): string | null {
  const binding = editorRecoveryByPage.get(pageId);
  return binding ? editorRecoveryManager.getLaunchPayload(binding.sessionId) : null;
}

/** What a page had written before it loaded itself again. Null for a page without a session. */
export async function readSessionOfPage(pageId: number): Promise<RecoveryLaunch | null> {
  const binding = editorRecoveryByPage.get(pageId);
  return binding ? editorRecoveryManager.readLaunch(binding.sessionId) : null;
}

/** After a save of these edits: the user can no longer mean them by discarding what the page's session did. */
export async function keepEditsSavedByPage(pageId: number, edits: SavedEdits): Promise<void> {
  const binding = editorRecoveryByPage.get(pageId);
  if (binding) await editorRecoveryManager.keepSavedEdits(binding.sessionId, edits, true);
}

export function getOwnEditsOfPage(pageId: number): readonly string[] {
  const binding = editorRecoveryByPage.get(pageId);
  return (binding && editorRecoveryManager.getOwnEdits(binding.sessionId)) ?? [];
}

/** For the editor that goes on with the page's session. */
export async function keepOwnEditsOfPage(pageId: number, ownEdits: string[]): Promise<void> {
  const binding = editorRecoveryByPage.get(pageId);
  if (binding) await editorRecoveryManager.keepOwnEdits(binding.sessionId, ownEdits);
}

/** The edits that a discard of the page's session would bring back there. Null when it holds none. */
export async function readEditsSavedBefore(pageId: number, manifestPath: string): Promise<SavedEdits | null> {
  const binding = editorRecoveryByPage.get(pageId);
  const savedEdits = binding ? await editorRecoveryManager.readSavedEdits(binding.sessionId) : [];
  return savedEdits.find((edits) => edits.manifestPath === manifestPath) ?? null;
}

/** After a save: the page's session is reopened from the saved project from now on. */
export async function rebaseSessionOfPage(pageId: number, launchData: object): Promise<void> {
  const binding = editorRecoveryByPage.get(pageId);
  if (binding) await editorRecoveryManager.rebase(binding.sessionId, JSON.stringify(launchData));
}
