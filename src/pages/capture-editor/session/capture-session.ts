import type { Size } from '#contracts/base/geometry';
import { isSameValue } from '#contracts/base/is-same-value';
import type { CaptureEditorLaunchData } from '#contracts/editing/editor-launch';
import type { CaptureManifest } from '#contracts/project/capture-manifest';
import { trackErrorEvent } from '#page-services/diagnostics/analytics';
import { logError } from '#page-services/diagnostics/error-log';
import { getPageBridge } from '#page-services/page-bridge';
import { createStore } from '#page-services/store';
import { leaveField } from '#ui-kit/leave-field.ts';
import { createCaptureEditorHandle } from '../controller/capture-editor-handle';
import { resetExportScale, resolutionOfOutput } from '../document/flatten';
import { canReadSource, isInProject } from '../source/capture-bitmap';
import { inlineBlobAssets } from '../source/embed-images';
import { createCaptureAutosave } from './capture-autosave';
import type { CaptureOutputEvents } from './capture-output-events';
import { createCapturePreferences } from './capture-preferences';

type SessionQuestion = 'unsaved-changes' | 'close-unsaved' | 'close-beside-newer' | 'close-without-project';

/** The dialog that the page shows. The answer to a question is whether the window may close. */
type SessionDialog =
  { kind: SessionQuestion; answer: (mayClose: boolean) => void } | { kind: 'save-failed' | 'replace-failed' };

export type CaptureSession = ReturnType<typeof createCaptureSession>;

function readPngSize(png: Uint8Array): Size {
  const header = new DataView(png.buffer, png.byteOffset);
  return { width: header.getUint32(16), height: header.getUint32(20) };
}

/** Manages an open screenshot apart from its edits: autosave, replacing the file by a copied picture, and closing. */
export function createCaptureSession(launch: CaptureEditorLaunchData, recoverySessionId: Promise<string | null>) {
  const editor = createCaptureEditorHandle(launch);
  const { store } = editor;
  const dialogs = createStore<{ dialog: SessionDialog | null }>({ dialog: null });
  const preferences = createCapturePreferences((keepDrawingToolActive) =>
    editor.view.update({ keepDrawingToolActive }),
  );
  /** The document when it was last opened, saved, copied or exported. Closing asks only about later edits. */
  let safeDocument: CaptureManifest | null = null;
  const firstDocument = store.getDocument();
  /** Set when the user closes without saving. Autosave then stores this document, which lacks the unsaved edits. */
  let documentAfterDiscard: CaptureManifest | null = null;
  /** The last copied picture. It replaces the file on closing if nothing has been edited since. */
  let deferredCopy: { pngData: Uint8Array; document: CaptureManifest } | null = null;
  let hasFailedToReplace = false;
  const runningOutputs = new Set<Promise<boolean>>();
  let isAutosaveFailing = false;

  const getDocumentToSave = () => documentAfterDiscard ?? store.getDocument();

  const autosave = createCaptureAutosave({
    getDocument: getDocumentToSave,
    openedDocument: launch.manifest && !launch.isRecovered ? firstDocument : null,
    recoverySessionId,
    onUnawaitedSave(failure) {
      // Reports a series of failures only once. While the disk is full, every edit would open the dialog again.
      if (failure && !isAutosaveFailing) {
        logError('capture-editor', failure, 'autosave');
        trackErrorEvent('unhandled_rejection', failure);
        if (!dialogs.getState().dialog) dialogs.update({ dialog: { kind: 'save-failed' } });
      }
      isAutosaveFailing = failure !== null;
    },
  });

  function markSafe(document = store.getDocument()): void {
    // Ignores a document from before the last Save, whose layers are part of the pixels now.
    if (document.sourceRevision === store.getDocument().sourceRevision) safeDocument = document;
  }

  const dismissDialog = () => dialogs.update({ dialog: null });

  /** Shows a dialog and its window. Quitting would seem to hang if a covered or minimised window asked a question. */
  function showClosingDialog(dialog: SessionDialog): void {
    dialogs.update({ dialog });
    void getPageBridge().showEditorWindow();
  }

  const ask = (kind: SessionQuestion) =>
    new Promise<boolean>((answer) => showClosingDialog({ kind, answer })).finally(dismissDialog);

  async function commitDeferredCopyReplace(): Promise<boolean> {
    // Keeps the screenshot's file if the user has since turned off that copied pictures replace it.
    if (!preferences.get().replaceOriginalOnCopy) return true;
    // If the document was edited after the copy, the file stays as it is. All edits are saved as layers.
    if (!deferredCopy || !isSameValue(deferredCopy.document, getDocumentToSave())) return true;
    const { pngData, document } = deferredCopy;
    // Writes nothing if the screenshot's file is gone. Writing would restore a deleted screenshot or duplicate a
    // renamed one.
    if (!(await canReadSource(document))) return true;
    editor.view.update({ isSaving: true });
    try {
      await autosave.saveBeforeReplacing(pngData);
      const answer = await getPageBridge().saveCaptureImage({ pngData });
      if (!answer.ok) throw new Error(answer.error);
      // Continues with the new PNG, which contains the frame and the layers. They must not be drawn a second time.
      deferredCopy = null;
      editor.flatten(resetExportScale(document), { ...readPngSize(pngData), ...resolutionOfOutput(document) });
      markSafe();
      return true;
    } catch (error) {
      console.error('[capture-editor] deferred copy-replace failed:', error);
      // If replacing the screenshot's file fails twice, the user may close anyway. The folder may be gone for good.
      if (hasFailedToReplace) return ask('close-unsaved');
      hasFailedToReplace = true;
      showClosingDialog({ kind: 'replace-failed' });
      return false;
    } finally {
      editor.view.update({ isSaving: false });
    }
  }

  /**
   * Adds the latest edits to the project that was saved from this screenshot, if there is one. Returns whether the
   * window may close.
   */
  async function completeProject(): Promise<boolean> {
    const document = getDocumentToSave();
    if (isInProject(document)) return true;
    try {
      const manifestJson = JSON.stringify(await inlineBlobAssets(document));
      const answer = await getPageBridge().completeCaptureProject({ manifestJson });
      if ('cancelled' in answer) return ask('close-beside-newer');
      if (!answer.ok) throw new Error(answer.error);
      if (answer.projectDir !== null) markSafe(document);
      return true;
    } catch (error) {
      logError('capture-editor', error, 'complete the project before closing');
      return ask('close-without-project');
    }
  }

  /**
   * Whether the saved edits will be found when the screenshot is opened again. Outside a project, they are lost once
   * the file was moved or renamed.
   */
  async function canFindEditsAgain(): Promise<boolean> {
    const { data, historyPast } = store.getState();
    const hasNewEdits = historyPast.length > 0 && data !== safeDocument;
    return !hasNewEdits || isInProject(launch) || canReadSource(data);
  }

  /**
   * Saves everything and returns whether the window may close. A save that fails later, while the window is closing,
   * can't stop it any more.
   */
  async function confirmClose(): Promise<boolean> {
    leaveField();
    const outputResults = await Promise.all(runningOutputs);
    if (outputResults.includes(false)) {
      // Keeps the editor open after a failed copy, save or export, to show the reason. The user can then try again.
      void getPageBridge().showEditorWindow();
      return false;
    }
    const discardsEdits =
      preferences.get().askBeforeClosingUnsavedCaptures && !isSameValue(store.getDocument(), safeDocument);
    if (discardsEdits && !(await ask('unsaved-changes'))) return false;
    // Makes the next save overwrite the edits that the user discards. Autosave has already stored them.
    if (discardsEdits) documentAfterDiscard = safeDocument ?? firstDocument;
    // Completes the project before the copied picture replaces the screenshot, which then no longer belongs to the
    // project.
    if (!discardsEdits && !(await completeProject())) return false;
    if (!(await commitDeferredCopyReplace())) return false;
    try {
      const isStored = await autosave.saveNow(discardsEdits ? 'discard' : 'autosave');
      if (!isStored) return discardsEdits || ask('close-beside-newer');
    } catch (error) {
      logError('capture-editor', error, 'save before closing');
      return discardsEdits || ask('close-unsaved');
    }
    return discardsEdits || (await canFindEditsAgain()) || ask('close-unsaved');
  }

  const output: CaptureOutputEvents = {
    onProjectSafe: markSafe,
    onCopied(pngData, document) {
      const replaces = preferences.get().replaceOriginalOnCopy && !isInProject(launch);
      deferredCopy = replaces ? { pngData: pngData.slice(), document } : null;
    },
    onOutputStarted(output) {
      runningOutputs.add(output);
      void output.then(() => runningOutputs.delete(output));
    },
    beforeReplacing: autosave.saveBeforeReplacing,
    onImageSaved() {
      markSafe();
      deferredCopy = null;
      autosave.saveUnawaited();
    },
  };

  /** Starts autosave and listens to events. Returns a function that stops both. */
  function start(): () => void {
    let knownDocument = store.getDocument();
    if (launch.manifest !== null) markSafe();
    const stops = [
      autosave.cancel,
      preferences.start(),
      getPageBridge().onEditorCloseRequest(confirmClose),
      getPageBridge().onCaptureEditorFlushRequest(() =>
        autosave.saveNow(documentAfterDiscard ? 'discard' : 'autosave'),
      ),
      store.subscribe(() => {
        if (store.getDocument() === knownDocument) return;
        const { historyPast, historyFuture } = store.getState();
        const isByUser = historyPast.length + historyFuture.length > 0;
        if (!isByUser && knownDocument === safeDocument) {
          markSafe();
          autosave.markAsOpened(store.getDocument());
        }
        knownDocument = store.getDocument();
        documentAfterDiscard = null;
        autosave.saveAfterPause();
      }),
    ];
    autosave.saveAfterPause();
    return () => {
      for (const stop of stops) stop();
    };
  }

  return { editor, output, dialogs, dismissDialog, start, keepDrawingToolActive: preferences.keepDrawingToolActive };
}
