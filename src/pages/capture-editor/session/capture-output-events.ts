/** What the top bar tells the page about the document leaving the editor. */
export interface CaptureOutputEvents {
  /** After a copy, an export or a project save: closing needs no question until the next edit. */
  onProjectSafe(): void;
  /** After a copy, whose picture is kept when it is to replace the file on closing. */
  onCopied(pngData: Uint8Array): void;
  /** A copy or Save has begun, and tells at its end whether it has succeeded. The window closes after it. */
  onOutputStarted(output: Promise<boolean>): void;
  /** Before a picture is written that may replace the PNG, so that a crash right after it can be told from one before. */
  beforeWriting(picture: Uint8Array): Promise<void>;
  /** After Save has rewritten the PNG and the store has been flattened: the flattened document is stored at once. */
  onImageSaved(): void;
}
