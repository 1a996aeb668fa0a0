/** Stores which editor page belongs to which stored unsaved work. */
import type { EditorKind, RecoveryGeneration } from '#contracts/editing/editor-launch';
import type { SavedEdits } from '../capture-manifests';
import type { RecoveredSession } from '../editor-windows';
import { editorRecoveryManager, type RecoveryLaunch } from './recovery-manager';

export interface RecoveryBinding {
  sessionId: string;
  kind: EditorKind;
  /** The stored copy of unsaved work that the page was restored from. Null once the page has written a new one. */
  generation: RecoveryGeneration | null;
}

export const editorRecoveryByPage = new Map<number, RecoveryBinding>();

/** Sessions of pages that have ended. The last save of a crashed page goes on, and still has to find its session. */
export const sessionIdByEndedPage = new Map<number, string>();

const getSessionId = (pageId: number) =>
  editorRecoveryByPage.get(pageId)?.sessionId ?? sessionIdByEndedPage.get(pageId);

/** Converts stored unsaved work into the form in which its editor opens it. */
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

/** Returns what an editor's page has last saved or opened, or null if nothing is stored about the page. */
export function getLaunchPayloadOfPage(pageId: number): string | null {
  const binding = editorRecoveryByPage.get(pageId);
  return binding ? editorRecoveryManager.getLaunchPayload(binding.sessionId) : null;
}

/** Returns the unsaved work that an editor's page had stored before it reloaded, or null if there is none. */
export async function readSessionOfPage(pageId: number): Promise<RecoveryLaunch | null> {
  const binding = editorRecoveryByPage.get(pageId);
  return binding ? editorRecoveryManager.readLaunch(binding.sessionId) : null;
}

/** Stores edits that the user has saved explicitly. They are restored if the user discards later work. */
export async function keepEditsSavedByPage(pageId: number, edits: SavedEdits): Promise<void> {
  const binding = editorRecoveryByPage.get(pageId);
  if (binding) await editorRecoveryManager.keepSavedEdits(binding.sessionId, edits, true);
}

export function getOwnEditsOfPage(pageId: number): readonly string[] {
  const sessionId = getSessionId(pageId);
  return (sessionId && editorRecoveryManager.getOwnEdits(sessionId)) || [];
}

/** Stores the hashes of the editor's own edits, for the editor that continues its work after a crash. */
export async function keepOwnEditsOfPage(pageId: number, ownEdits: string[]): Promise<void> {
  const sessionId = getSessionId(pageId);
  if (sessionId) await editorRecoveryManager.keepOwnEdits(sessionId, ownEdits);
}

/** Returns the edits that are restored if the user discards the work of this page, or null if there are none. */
export async function readEditsToRestore(pageId: number, manifestPath: string): Promise<SavedEdits | null> {
  const binding = editorRecoveryByPage.get(pageId);
  const savedEdits = binding ? await editorRecoveryManager.readSavedEdits(binding.sessionId) : [];
  return savedEdits.find((edits) => edits.manifestPath === manifestPath) ?? null;
}

/** Makes a recovery after a crash open the project that was just saved. */
export async function rebaseSessionOfPage(pageId: number, launchData: object): Promise<void> {
  const binding = editorRecoveryByPage.get(pageId);
  if (binding) await editorRecoveryManager.rebase(binding.sessionId, JSON.stringify(launchData));
}
