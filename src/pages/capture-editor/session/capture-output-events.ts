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
   * Before this picture may replace the PNG, so that a crash right after it can be told from one before. Whether an export
   * does so isn't known until its place is chosen.
   */
  beforeReplacing(picture: Uint8Array): Promise<void>;
  /** After Save or an export has rewritten the PNG and the store has been flattened: the flattened document is stored at once. */
  onImageSaved(): void;
}
