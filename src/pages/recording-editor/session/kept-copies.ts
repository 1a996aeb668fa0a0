import { HISTORY_PIECES, haveSamePieces, pickPieces, WORK_PIECES } from '../document/document-pieces';
import type { RecordingProjectState } from '../document/recording-project';
import type { Editor } from '../editor/editor';

const ADDED_PIECES = [...HISTORY_PIECES, 'transcriptData'] as const;

/** Returns a path for comparisons. Save dialogs of macOS may return an accented letter as two characters. */
const keyOf = (filePath: string) => filePath.normalize();

/**
 * Tracks which of the user's files contain the open work: its project, its exports and the imported video. Other work
 * is lost when the editor closes. `isUndoing` tells whether an edit comes from Undo or Redo.
 */
export function createKeptCopies(editor: Editor, isUndoing: () => boolean) {
  /** Document as it was last saved in its project. */
  let saved: RecordingProjectState | null = null;
  /** Document that each exported or imported video shows, by the path of the video. */
  const videos = new Map<string, RecordingProjectState>();
  /** Path of the user's file from which the open video was imported, or null for a recording. */
  let importedKey: string | null = null;

  /** Whether a file counts as a copy. A GIF is small and silent, so it can't stand in for a recording. */
  const isCopy = (key: string) => importedKey !== null || !key.toLowerCase().endsWith('.gif');

  editor.onEdit(({ previous, next, history: step }) => {
    const imported = importedKey === null ? undefined : videos.get(importedKey);
    if (!imported || step !== 'none') return;
    // Ignores edits that make no undo step now: those during a drag, and those by Undo and Redo.
    if (editor.getDragStart() || isUndoing()) return;
    // Finds the changes by the editor itself, such as adding the desktop's wallpaper. They don't count as unsaved work.
    const added = ADDED_PIECES.filter(
      (piece) => previous[piece] !== next[piece] && imported[piece] === previous[piece],
    );
    videos.set(importedKey!, { ...imported, ...pickPieces(next, added) });
  });

  return {
    /** Whether one of the user's files contains all work of the document. */
    include(document: RecordingProjectState): boolean {
      const copies = [...videos].flatMap(([key, copy]) => (isCopy(key) ? copy : []));
      return [saved, ...copies].some((copy) => copy !== null && haveSamePieces(document, copy, WORK_PIECES));
    },

    /** Returns the user's file from which the open video was copied. Null for a recording, or if that file is gone. */
    getImportedPath: (): string | null => importedKey,

    rememberProject(document: RecordingProjectState): void {
      saved = document;
      videos.clear();
      importedKey = null;
    },

    rememberExport(filePath: string, document: RecordingProjectState): void {
      videos.set(keyOf(filePath), document);
    },

    /**
     * Records which file the video was imported from. `document` is omitted for recovered work, which that file doesn't
     * contain.
     */
    rememberImport(filePath: string, document?: RecordingProjectState): void {
      importedKey = keyOf(filePath);
      if (document) videos.set(importedKey, document);
    },

    forgetExports(): void {
      for (const key of videos.keys()) if (key !== importedKey) videos.delete(key);
    },

    /**
     * Called when a file was renamed or deleted in the library, or replaced by an export. `newFilePath` is null if its
     * old content is gone.
     */
    updateFilePath(filePath: string, newFilePath: string | null): void {
      const key = keyOf(filePath);
      const newKey = newFilePath === null ? null : keyOf(newFilePath);
      const document = videos.get(key);
      videos.delete(key);
      if (document && newKey !== null) videos.set(newKey, document);
      if (key === importedKey) importedKey = newKey;
    },

    forgetAll(): void {
      saved = null;
      videos.clear();
      importedKey = null;
    },

    rewrite(rewrite: (document: RecordingProjectState) => RecordingProjectState): void {
      saved &&= rewrite(saved);
      for (const [key, document] of videos) videos.set(key, rewrite(document));
    },
  };
}
