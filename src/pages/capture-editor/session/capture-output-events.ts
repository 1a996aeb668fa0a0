/** What the top bar tells the page about the document leaving the editor. */
export interface CaptureOutputEvents {
  /** After an export or a project save: closing needs no question until the next edit. */
  onProjectSafe(): void;
  /** After a copy. It marks the document safe, and keeps the picture when it is to replace the file on closing. */
  onCopied(pngData: Uint8Array): void;
  /** Before a picture is written that may replace the PNG, so that a crash right after it can be told from one before. */
  beforeWriting(picture: Uint8Array): Promise<void>;
  /** After Save has rewritten the PNG and the store has been flattened: the flattened document is stored at once. */
  onImageSaved(): void;
}
