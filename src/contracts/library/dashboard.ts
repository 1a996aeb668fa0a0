import type { EditorKind } from '../editing/editor-launch';

/** One screenshot taken or video exported. */
export interface DashboardReceipt {
  id: string;
  kind: EditorKind;
  /** Absolute path of the captured or exported file. */
  filePath: string;
  thumbnailPath: string | null;
  durationMs?: number | null;
  title: string;
  createdAtIso: string;
  /** Counts the edits of the file's picture, so that a page reloads its thumbnail. */
  thumbnailRevision?: number;
}

export interface DashboardReceiptMetadata {
  sizeBytes: number;
  /** The extension in capitals. */
  format: string;
  width?: number;
  height?: number;
  durationMs?: number;
}

/** A saved project that was found on disk. */
export interface DashboardProjectEntry {
  path: string;
  title: string;
  kind: EditorKind;
  updatedAtIso: string;
}
