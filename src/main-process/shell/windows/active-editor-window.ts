import type { BrowserWindow } from 'electron';
import type { EditorKind } from '#contracts/editing/editor-launch';
import { appWindows, isLiveWindow } from '../../app-state';

let activeEditorKind: EditorKind | null = null;

export function getEditorWindow(kind: EditorKind | null): BrowserWindow | null {
  if (kind === 'recording') return appWindows.recordingEditor;
  if (kind === 'capture') return appWindows.captureEditor;
  return null;
}

/** Call it when an editor window is created and whenever it gains the focus. */
export function rememberActiveEditorWindow(kind: EditorKind): void {
  if (isLiveWindow(getEditorWindow(kind))) activeEditorKind = kind;
}

/** Closing one editor never forgets the other. */
export function clearActiveEditorWindow(kind: EditorKind): void {
  if (activeEditorKind === kind) activeEditorKind = null;
}

/** The open editor that was active last, else the recording editor, else the capture editor. */
export function getPreferredEditorWindow(): BrowserWindow | null {
  const candidates = [getEditorWindow(activeEditorKind), appWindows.recordingEditor, appWindows.captureEditor];
  const preferred = candidates.find(isLiveWindow) ?? null;
  if (!preferred) activeEditorKind = null;
  return preferred;
}
