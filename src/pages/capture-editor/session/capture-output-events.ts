import type { CaptureManifest } from '#contracts/project/capture-manifest';

/** What the top bar tells the page about the document leaving the editor. */
export interface CaptureOutputEvents {
  /** After a copy, an export or a project save of this document: closing asks only about what was edited since. */
  onProjectSafe(document: CaptureManifest): void;
  /** After a copy of this document, whose picture is kept when it is to replace the file on closing. */
  onCopied(pngData: Uint8Array, document: CaptureManifest): void;
  /** An output has begun, and tells at its end whether it has succeeded. The window closes after it. */
  onOutputStarted(output: Promise<boolean>): void;
  /**
   * Before Save replaces the PNG with this picture, so that a crash right after it can be told from one before. False when
   * the user keeps what somebody else has saved in the project.
   */
  beforeSaving(picture: Uint8Array): Promise<boolean>;
  /** The same for an export, whose place is not known yet. */
  beforeExporting(picture: Uint8Array): void;
  /** After Save has rewritten the PNG and the store has been flattened: the flattened document is stored at once. */
  onImageSaved(): void;
}
