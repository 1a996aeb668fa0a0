import { HISTORY_PIECES, haveSamePieces, pickPieces, WORK_PIECES } from '../document/document-pieces';
import type { RecordingProjectState } from '../document/recording-project';
import type { Editor } from '../editor/editor';

const ADDED_PIECES = [...HISTORY_PIECES, 'transcriptData'] as const;

/** Save dialogs of macOS may spell a letter with an accent as two characters. */
const keyOf = (filePath: string) => filePath.normalize();

/**
 * Knows which files of the user hold the open work: its project, its exports, and the video that was imported. Work that is
 * in none of them is lost when the editor closes. `isUndoing` tells whether an edit comes from Undo or Redo.
 */
export function createKeptCopies(editor: Editor, isUndoing: () => boolean) {
  /** The document as its project holds it. */
  let saved: RecordingProjectState | null = null;
  /** The document as each video shows it, by the key of the file. */
  const videos = new Map<string, RecordingProjectState>();
  /** The key of the user's file from which the open video was imported; null for a recording. */
  let importedKey: string | null = null;

  editor.onEdit(({ previous, next, history: step }) => {
    const imported = importedKey === null ? undefined : videos.get(importedKey);
    if (!imported || step !== 'none') return;
    // The user's own edits: those of a drag make their step at its end, and Redo makes none.
    if (editor.getDragStart() || isUndoing()) return;
    // The editor adds these by itself, such as the desktop's wallpaper.
    const added = ADDED_PIECES.filter(
      (piece) => previous[piece] !== next[piece] && imported[piece] === previous[piece],
    );
    videos.set(importedKey!, { ...imported, ...pickPieces(next, added) });
  });

  return {
    /** Whether one of the files holds all of this document. */
    include: (document: RecordingProjectState): boolean =>
      [saved, ...videos.values()].some((copy) => copy !== null && haveSamePieces(document, copy, WORK_PIECES)),

    /** Whether the open video is a copy of a file that the user has. */
    isVideoImported: (): boolean => importedKey !== null,

    noteProject(document: RecordingProjectState): void {
      saved = document;
      videos.clear();
      importedKey = null;
    },

    noteExport(filePath: string, document: RecordingProjectState): void {
      videos.set(keyOf(filePath), document);
    },

    /** `document` is left out for lost work, which the imported video does not hold. */
    noteImport(filePath: string, document?: RecordingProjectState): void {
      importedKey = keyOf(filePath);
      if (document) videos.set(importedKey, document);
    },

    forgetExports(): void {
      for (const key of videos.keys()) if (key !== importedKey) videos.delete(key);
    },

    /** To be called when the user has renamed a file in the library, or deleted it: the new path is null then. */
    followFile(filePath: string, newFilePath: string | null): void {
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
