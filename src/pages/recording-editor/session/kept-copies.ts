import { HISTORY_PIECES, haveSamePieces, pickPieces, WORK_PIECES } from '../document/document-pieces';
import type { RecordingProjectState } from '../document/recording-project';
import type { Editor } from '../editor/editor';

const ADDED_PIECES = [...HISTORY_PIECES, 'transcriptData'] as const;

/**
 * Knows the files of the user's that hold the open work, and the document as each of them shows it. Work that is in none of
 * these files is lost when the editor closes. `isUndoing` tells that an edit comes from Undo or Redo.
 */
export function createKeptCopies(editor: Editor, isUndoing: () => boolean) {
  /** The document as it was opened from its project or video, or last saved to its project. */
  let stored: RecordingProjectState | null = null;
  /** The document as each export shows it, by the path of the file. */
  const exports = new Map<string, RecordingProjectState>();
  let isImported = false;

  editor.onEdit(({ previous, next, history: step }) => {
    if (!stored || stored.projectDir !== null || step !== 'none') return;
    // The user's own edits: those of a drag make their step at its end, and Redo makes none.
    if (editor.getDragStart() || isUndoing()) return;
    // The editor adds these by itself, such as the desktop's wallpaper.
    const kept = stored;
    const added = ADDED_PIECES.filter((piece) => previous[piece] !== next[piece] && kept[piece] === previous[piece]);
    stored = { ...kept, ...pickPieces(next, added) };
  });

  return {
    /** Whether one of the files shows all of this document. */
    include: (document: RecordingProjectState): boolean =>
      [stored, ...exports.values()].some((copy) => copy !== null && haveSamePieces(document, copy, WORK_PIECES)),

    /** The video is a file of the user's, which stays whatever becomes of the editor. */
    isVideoImported: () => isImported,

    noteImport(): void {
      isImported = true;
    },

    /** To be called when the document has been saved, or opened from a project or an imported video. */
    noteStored(document: RecordingProjectState): void {
      stored = document;
      exports.clear();
    },

    noteExport(filePath: string, document: RecordingProjectState): void {
      exports.set(filePath.normalize(), document);
    },

    /** After this, only the project or the imported video counts as a copy. */
    forgetExports: () => exports.clear(),

    /** The user has renamed an export in the library, or deleted it. */
    followExport(filePath: string, newFilePath: string | null): void {
      const document = exports.get(filePath.normalize());
      if (!document) return;
      exports.delete(filePath.normalize());
      if (newFilePath !== null) exports.set(newFilePath.normalize(), document);
    },

    forgetAll(): void {
      stored = null;
      exports.clear();
      isImported = false;
    },

    rewrite(rewrite: (document: RecordingProjectState) => RecordingProjectState): void {
      stored &&= rewrite(stored);
      for (const [filePath, document] of exports) exports.set(filePath, rewrite(document));
    },
  };
}
