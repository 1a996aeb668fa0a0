import type { EditorKind } from '../editing/editor-launch';

/** A screenshot or an exported video in the library. */
export interface DashboardReceipt {
  id: string;
  kind: EditorKind;
  /** Absolute path of the captured or exported file. */
  filePath: string;
  thumbnailPath: string | null;
  durationMs?: number | null;
  title: string;
  createdAtIso: string;
  /** Increases when the file's picture changes, so that pages reload the thumbnail. */
  thumbnailRevision?: number;
}

export interface DashboardReceiptMetadata {
  sizeBytes: number;
  /** The file's extension in capital letters. */
  format: string;
  width?: number;
  height?: number;
  durationMs?: number;
}

/** A saved project found on disk. */
export interface DashboardProjectEntry {
  path: string;
  title: string;
  kind: EditorKind;
  updatedAtIso: string;
}
