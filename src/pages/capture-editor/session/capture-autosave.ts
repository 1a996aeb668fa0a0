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
  /** The document as it was opened from its file, which holds it already. Null for a new one or a recovered one. */
  openedDocument: CaptureManifest | null;
  /** Null when there is no recovery session: only the manifest is written. */
  recoverySessionId: Promise<string | null>;
  /** Hears how each save has ended that nobody waits for. */
  onUnawaitedSave: (failure: Error | null) => void;
}

/** False when the user keeps what somebody else has saved in the project. */
async function saveManifest(document: CaptureManifest, reason: CaptureSaveReason): Promise<boolean> {
  const manifestJson = JSON.stringify(await inlineBlobAssets(document));
  const answer = await getPageBridge().saveCaptureManifest({ manifestJson, reason });
  if ('cancelled' in answer) return false;
  if (!answer.ok) throw new Error(answer.error);
  return true;
}

/**
 * Keeps the manifest and the recovery checkpoint up to date, one save at a time, so that the newest is the last. Each save
 * gives false when the manifest was left as somebody else has saved it.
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
  let isAsOpened = openedDocument !== null;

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
    isAsOpened = false;
    // When one of the two is refused, the other is the only copy of the edits.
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
    /** What the editor fills in by itself, it fills in again the next time: that is no reason to write to a project. */
    takeAsOpened(document: CaptureManifest): void {
      if (isAsOpened) savedDocument = document;
    },
    /** Never fails: a picture must not be held back because its edits can't be stored. */
    async saveBeforeReplacing(picture: Uint8Array): Promise<void> {
      const composedFingerprint = fingerprintPng(picture);
      await save(() => ({ ...getDocument(), composedFingerprint }), 'autosave').catch(() => {});
    },
    saveUnawaited,
    saveAfterPause: pause.awaitAfterEdit,
    cancel: pause.cancel,
  };
}
