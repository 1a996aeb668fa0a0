import { mkdir } from 'node:fs/promises';
import type { EditorRecoveryService } from '../services';
import { getEditorRecoveryRoot } from '../shell/files/managed-folders';

/** Editors keep no checkpoints yet: there is a place for their sessions, and nothing in it. */
export const editorRecovery: EditorRecoveryService = {
  get rootPath() {
    return getEditorRecoveryRoot();
  },
  async initialize() {
    await mkdir(getEditorRecoveryRoot(), { recursive: true });
  },
  subscribe: () => () => {},
  getLatestSummary: () => null,
  getLeasedPaths: () => new Set(),
  endSession: () => false,
  markAllActiveRecoverable() {},
  closeAllActiveCleanlySync() {},
};
