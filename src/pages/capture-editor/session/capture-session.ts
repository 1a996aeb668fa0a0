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
import { goOnAtSingleScale, resolutionOfOutput } from '../document/flatten';
import { canReadSource, isInProject } from '../source/capture-bitmap';
import { inlineBlobAssets } from '../source/embed-images';
import { createCaptureAutosave } from './capture-autosave';
import type { CaptureOutputEvents } from './capture-output-events';
import { createCapturePreferences } from './capture-preferences';

type SessionQuestion = 'unsaved-changes' | 'close-unsaved' | 'close-beside-newer' | 'close-without-project';

/** The one dialog that the page has open. A question is answered with whether the window may close. */
type SessionDialog =
  { kind: SessionQuestion; answer: (mayClose: boolean) => void } | { kind: 'save-failed' | 'replace-failed' };

export type CaptureSession = ReturnType<typeof createCaptureSession>;

function readPngSize(png: Uint8Array): Size {
  const header = new DataView(png.buffer, png.byteOffset);
  return { width: header.getUint32(16), height: header.getUint32(20) };
}

/** Everything around the editor that outlives an edit: autosave, the copy that replaces the file, and closing. */
export function createCaptureSession(launch: CaptureEditorLaunchData, recoverySessionId: Promise<string | null>) {
  const editor = createCaptureEditorHandle(launch);
  const { store } = editor;
  const dialogs = createStore<{ dialog: SessionDialog | null }>({ dialog: null });
  const preferences = createCapturePreferences((keepDrawingToolActive) =>
    editor.view.update({ keepDrawingToolActive }),
  );
  /** The document as it was last opened, saved, copied or exported. Closing asks about edits made since. */
  let safeDocument: CaptureManifest | null = null;
  const firstDocument = store.getDocument();
  /** Set when the user closes without saving: autosave then stores this document, without the unsaved edits. */
  let keptDocument: CaptureManifest | null = null;
  /** The last copy, which replaces the file on closing if nothing has been edited since. */
  let deferredCopy: { pngData: Uint8Array; document: CaptureManifest } | null = null;
  let hasFailedToReplace = false;
  const outputsUnderWay = new Set<Promise<boolean>>();
  let isAutosaveFailing = false;

  const getKept = () => keptDocument ?? store.getDocument();

  const autosave = createCaptureAutosave({
    getDocument: getKept,
    openedDocument: launch.manifest && !launch.isRecovered ? firstDocument : null,
    recoverySessionId,
    onUnawaitedSave(failure) {
      // Told once: while the disk stays full, every edit would bring the dialog back.
      if (failure && !isAutosaveFailing) {
        logError('capture-editor', failure, 'autosave');
        trackErrorEvent('unhandled_rejection', failure);
        if (!dialogs.getState().dialog) dialogs.update({ dialog: { kind: 'save-failed' } });
      }
      isAutosaveFailing = failure !== null;
    },
  });

  function markSafe(document = store.getDocument()): void {
    // The layers of a document from before a Save are pixels by now.
    if (document.sourceRevision === store.getDocument().sourceRevision) safeDocument = document;
  }

  const dismissDialog = () => dialogs.update({ dialog: null });

  /** A quit closes a covered or minimised window too, and would seem to hang on a question that nobody sees. */
  function tellWhileClosing(dialog: SessionDialog): void {
    dialogs.update({ dialog });
    void getPageBridge().showEditorWindow();
  }

  const ask = (kind: SessionQuestion) =>
    new Promise<boolean>((answer) => tellWhileClosing({ kind, answer })).finally(dismissDialog);

  async function commitDeferredCopyReplace(): Promise<boolean> {
    // Switched off after the copy.
    if (!preferences.get().replaceOriginalOnCopy) return true;
    // The copied picture lacks what was edited since. All edits are there as layers, so the file stays as it is.
    if (!deferredCopy || !isSameValue(deferredCopy.document, getKept())) return true;
    const { pngData, document } = deferredCopy;
    // Written now, a screenshot that was deleted would come back, and one that was renamed would get a twin.
    if (!(await canReadSource(document))) return true;
    editor.view.update({ isSaving: true });
    try {
      await autosave.saveBeforeReplacing(pngData);
      const answer = await getPageBridge().saveCaptureImage({ pngData });
      if (!answer.ok) throw new Error(answer.error);
      // As after Save: the PNG now shows the frame and the layers, so the stored manifest must not draw them again.
      deferredCopy = null;
      editor.flatten(goOnAtSingleScale(document), { ...readPngSize(pngData), ...resolutionOfOutput(document) });
      markSafe();
      return true;
    } catch (error) {
      console.error('[capture-editor] deferred copy-replace failed:', error);
      // The file's folder may be gone for good, and the window must not stay with it.
      if (hasFailedToReplace) return ask('close-unsaved');
      hasFailedToReplace = true;
      tellWhileClosing({ kind: 'replace-failed' });
      return false;
    } finally {
      editor.view.update({ isSaving: false });
    }
  }

  /**
   * A loose screenshot that was saved as a project gives it the edits made since. Not once a finished picture has replaced
   * the screenshot: then they no longer belong together. Gives whether the window may close.
   */
  async function completeProject(): Promise<boolean> {
    const document = getKept();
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

  /** The edits of a loose picture are kept under its name: once that was moved or renamed, nothing leads to them. */
  async function canBeOpenedAgain(): Promise<boolean> {
    const { data, historyPast } = store.getState();
    const hasNewEdits = historyPast.length > 0 && data !== safeDocument;
    return !hasNewEdits || isInProject(launch) || canReadSource(data);
  }

  /**
   * Writes everything while the closing can still be called off. The flush that follows can't do that, and gets one
   * second.
   */
  async function confirmClose(): Promise<boolean> {
    leaveField();
    const areWritten = await Promise.all(outputsUnderWay);
    if (areWritten.includes(false)) {
      // The output failed. The editor stays open to show why, and so that the user can try again.
      void getPageBridge().showEditorWindow();
      return false;
    }
    const isAsked =
      preferences.get().askBeforeClosingUnsavedCaptures && !isSameValue(store.getDocument(), safeDocument);
    if (isAsked && !(await ask('unsaved-changes'))) return false;
    // Autosave has stored the unsaved edits already. The save below replaces them.
    if (isAsked) keptDocument = safeDocument ?? firstDocument;
    // While the picture is still the one of the project: a copy may replace it.
    if (!isAsked && !(await completeProject())) return false;
    if (!(await commitDeferredCopyReplace())) return false;
    try {
      const isStored = await autosave.saveNow(isAsked ? 'discard' : 'autosave');
      if (!isStored) return isAsked || ask('close-beside-newer');
    } catch (error) {
      logError('capture-editor', error, 'save before closing');
      return isAsked || ask('close-unsaved');
    }
    return isAsked || (await canBeOpenedAgain()) || ask('close-unsaved');
  }

  const output: CaptureOutputEvents = {
    onProjectSafe: markSafe,
    onCopied(pngData, document) {
      const replaces = preferences.get().replaceOriginalOnCopy && !isInProject(launch);
      deferredCopy = replaces ? { pngData: pngData.slice(), document } : null;
    },
    onOutputStarted(output) {
      outputsUnderWay.add(output);
      void output.then(() => outputsUnderWay.delete(output));
    },
    beforeReplacing: autosave.saveBeforeReplacing,
    onImageSaved() {
      markSafe();
      deferredCopy = null;
      autosave.saveUnawaited();
    },
  };

  /** Gives the function that stops it. */
  function start(): () => void {
    let knownDocument = store.getDocument();
    if (launch.manifest !== null) markSafe();
    const stops = [
      autosave.cancel,
      preferences.start(),
      getPageBridge().onEditorCloseRequest(confirmClose),
      getPageBridge().onCaptureEditorFlushRequest(() => autosave.saveNow(keptDocument ? 'discard' : 'autosave')),
      store.subscribe(() => {
        if (store.getDocument() === knownDocument) return;
        const { historyPast, historyFuture } = store.getState();
        const isByUser = historyPast.length + historyFuture.length > 0;
        if (!isByUser && knownDocument === safeDocument) {
          markSafe();
          autosave.takeAsOpened(store.getDocument());
        }
        knownDocument = store.getDocument();
        keptDocument = null;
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
