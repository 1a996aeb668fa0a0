import { createSerialQueue } from '#contracts/base/serial-queue';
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
  /** Null when there is no recovery session: only the manifest is written. */
  recoverySessionId: Promise<string | null>;
  /** Hears how each save has ended that nobody waits for. */
  onUnawaitedSave: (failure: Error | null) => void;
}

async function saveManifest(document: CaptureManifest): Promise<void> {
  const manifestJson = JSON.stringify(await inlineBlobAssets(document));
  const answer = await getPageBridge().saveCaptureManifest({ manifestJson });
  if (!answer.ok) throw new Error(answer.error);
}

/** Keeps the manifest and the recovery checkpoint up to date, one save at a time, so that the newest is the last. */
export function createCaptureAutosave({ getDocument, recoverySessionId, onUnawaitedSave }: CaptureAutosaveOptions) {
  const sidecars: RecoverySidecarCache = new Map();
  const enqueue = createSerialQueue();
  let savedDocument: CaptureManifest | null = null;

  async function writeCheckpoint(document: CaptureManifest): Promise<void> {
    const sessionId = await recoverySessionId;
    if (sessionId === null) return;
    const manifest = await persistRecoveryImageSidecars(document, sessionId, sidecars);
    const checkpointJson = JSON.stringify({ schemaVersion: 1, kind: 'capture', manifest });
    await getPageBridge().writeEditorRecoveryCheckpoint({ sessionId, checkpointJson });
  }

  async function saveManifestAndCheckpoint(document: CaptureManifest): Promise<void> {
    if (document === savedDocument) return;
    savedDocument = null;
    // When one of the two is refused, the other is the only copy of the edits.
    const results = await Promise.allSettled([saveManifest(document), writeCheckpoint(document)]);
    for (const result of results) if (result.status === 'rejected') throw result.reason;
    savedDocument = document;
  }

  function save(getStored: () => CaptureManifest): Promise<void> {
    pause.cancel();
    return enqueue(() =>
      measureEditorPerformanceAsync('capture-manifest-save', () => saveManifestAndCheckpoint(getStored())),
    );
  }

  const saveNow = () => save(getDocument);

  const saveUnawaited = () => void saveNow().then(() => onUnawaitedSave(null), onUnawaitedSave);
  const pause = createEditPause(CAPTURE_MANIFEST_SAVE_DELAY_MS, saveUnawaited);

  return {
    saveNow,
    /** Never fails: a picture must not be held back because its edits can't be stored. */
    saveBeforeWriting: (picture: Uint8Array): Promise<void> =>
      save(() => ({ ...getDocument(), composedFingerprint: fingerprintPng(picture) })).catch(() => {}),
    saveUnawaited,
    saveAfterPause: pause.awaitAfterEdit,
    cancel: pause.cancel,
  };
}
