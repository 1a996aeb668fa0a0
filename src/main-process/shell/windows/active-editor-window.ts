import type { BrowserWindow } from 'electron';
import type { EditorKind } from '#contracts/editing/editor-launch';
import { appWindows, isLiveWindow } from '../../app-state';

let activeEditorKind: EditorKind | null = null;

export function getEditorWindow(kind: EditorKind | null): BrowserWindow | null {
  if (kind === 'recording') return appWindows.recordingEditor;
  if (kind === 'capture') return appWindows.captureEditor;
  return null;
}

/** Stores which editor was used last. Call this when an editor is created or gets the focus. */
export function rememberActiveEditorWindow(kind: EditorKind): void {
  if (isLiveWindow(getEditorWindow(kind))) activeEditorKind = kind;
}

/** Forgets the last used editor if it is the one that was closed. */
export function clearActiveEditorWindow(kind: EditorKind): void {
  if (activeEditorKind === kind) activeEditorKind = null;
}

/** Returns the editor that was used last, or else the recording editor, or else the screenshot editor. */
export function getPreferredEditorWindow(): BrowserWindow | null {
  const candidates = [getEditorWindow(activeEditorKind), appWindows.recordingEditor, appWindows.captureEditor];
  const preferred = candidates.find(isLiveWindow) ?? null;
  if (!preferred) activeEditorKind = null;
  return preferred;
}
