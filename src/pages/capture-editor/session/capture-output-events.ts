import type { CaptureManifest } from '#contracts/project/capture-manifest';

/** Events with which the top bar reports copies, saves and exports to the page. */
export interface CaptureOutputEvents {
  /** Called after this document was copied, exported or saved as a project. Closing asks only about later edits. */
  onProjectSafe(document: CaptureManifest): void;
  /** Called after this document was copied. The picture may replace the screenshot's file on closing. */
  onCopied(pngData: Uint8Array, document: CaptureManifest): void;
  /**
   * Called when a copy, save or export begins. The promise resolves to whether it has succeeded. The window closes only
   * afterwards.
   */
  onOutputStarted(output: Promise<boolean>): void;
  /**
   * Called before this picture may replace the PNG. After a crash, the editor then recognises that the PNG already
   * contains the edits.
   */
  beforeReplacing(picture: Uint8Array): Promise<void>;
  /**
   * Called after a finished picture has replaced the PNG. The document no longer contains the layers, and is saved at
   * once.
   */
  onImageSaved(): void;
}
