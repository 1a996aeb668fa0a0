import { createSerialQueue } from '#contracts/base/serial-queue';
import type { CaptureSaveReason } from '#contracts/editing/editor-launch';
import { fingerprintPng } from '#contracts/editing/png-fingerprint';
import type { CaptureManifest } from '#contracts/project/capture-manifest';
import { measureEditorPerformanceAsync } from '#page-services/diagnostics/editor-performance';
import { getPageBridge } from '#page-services/page-bridge';
import { createEditPause } from '#shared/recovery/edit-pause.ts';
import { persistRecoveryImageSidecars, type RecoverySidecarCache } from '#shared/recovery/recovery-image-sidecars.ts';
import { inlineBlobAssets } from '../source/embed-images';

const CAPTURE_MANIFEST_SAVE_DELAY_MS = 2000;

interface CaptureAutosaveOptions {
  getDocument: () => CaptureManifest;
  /** The document as it was opened from its file, which needn't be saved. Null for a new or recovered document. */
  openedDocument: CaptureManifest | null;
  /** Null if there is no recovery session. Edits are then saved only in the screenshot's manifest file. */
  recoverySessionId: Promise<string | null>;
  /** Called after each save in the background, with its error or null. */
  onUnawaitedSave: (failure: Error | null) => void;
}

/**
 * Saves the document to the screenshot's manifest file. Returns false if the project was changed elsewhere and the user
 * keeps that version.
 */
async function saveManifest(document: CaptureManifest, reason: CaptureSaveReason): Promise<boolean> {
  const manifestJson = JSON.stringify(await inlineBlobAssets(document));
  const answer = await getPageBridge().saveCaptureManifest({ manifestJson, reason });
  if ('cancelled' in answer) return false;
  if (!answer.ok) throw new Error(answer.error);
  return true;
}

/**
 * Saves the document to its manifest file and to a recovery checkpoint, one save at a time, so that the latest state
 * wins. A save returns false if the project was changed elsewhere and the user keeps that version.
 */
export function createCaptureAutosave({
  getDocument,
  openedDocument,
  recoverySessionId,
  onUnawaitedSave,
}: CaptureAutosaveOptions) {
  const sidecars: RecoverySidecarCache = new Map();
  const enqueue = createSerialQueue();
  let savedDocument = openedDocument;
  let isUnchangedSinceOpening = openedDocument !== null;

  async function writeCheckpoint(document: CaptureManifest): Promise<void> {
    const sessionId = await recoverySessionId;
    if (sessionId === null) return;
    const manifest = await persistRecoveryImageSidecars(document, sessionId, sidecars);
    const checkpointJson = JSON.stringify({ schemaVersion: 1, kind: 'capture', manifest });
    await getPageBridge().writeEditorRecoveryCheckpoint({ sessionId, checkpointJson });
  }

  async function saveManifestAndCheckpoint(document: CaptureManifest, reason: CaptureSaveReason): Promise<boolean> {
    if (document === savedDocument) return true;
    savedDocument = null;
    isUnchangedSinceOpening = false;
    // Writes both the manifest file and the checkpoint, even if one fails. The other is then the only copy of the
    // edits.
    const [manifest, checkpoint] = await Promise.allSettled([
      saveManifest(document, reason),
      writeCheckpoint(document),
    ]);
    for (const result of [manifest, checkpoint]) if (result.status === 'rejected') throw result.reason;
    const isStored = manifest.status === 'fulfilled' && manifest.value;
    if (isStored) savedDocument = document;
    return isStored;
  }

  function save(getStored: () => CaptureManifest, reason: CaptureSaveReason): Promise<boolean> {
    pause.cancel();
    return enqueue(() =>
      measureEditorPerformanceAsync('capture-manifest-save', () => saveManifestAndCheckpoint(getStored(), reason)),
    );
  }

  const saveNow = (reason: CaptureSaveReason = 'autosave') => save(getDocument, reason);

  const saveUnawaited = () => void saveNow().then(() => onUnawaitedSave(null), onUnawaitedSave);
  const pause = createEditPause(CAPTURE_MANIFEST_SAVE_DELAY_MS, saveUnawaited);

  return {
    saveNow,
    /** Marks automatic changes as saved. They are made again at each start, so they needn't be written to a project. */
    markAsOpened(document: CaptureManifest): void {
      if (isUnchangedSinceOpening) savedDocument = document;
    },
    /**
     * Saves the edits with the fingerprint of the picture that will replace the PNG. A failure must not prevent the
     * replacement.
     */
    async saveBeforeReplacing(picture: Uint8Array): Promise<void> {
      const composedFingerprint = fingerprintPng(picture);
      await save(() => ({ ...getDocument(), composedFingerprint }), 'autosave').catch(() => {});
    },
    saveUnawaited,
    saveAfterPause: pause.awaitAfterEdit,
    cancel: pause.cancel,
  };
}
