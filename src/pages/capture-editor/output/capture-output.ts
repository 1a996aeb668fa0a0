/*
 * Runs the outputs of the capture editor: copying, saving over the screenshot, exporting, and
 * storing or opening projects. Each command takes the document at its start, composes or
 * serializes it, and hands the result to the page bridge. As the user can go on editing during
 * these waits, documents are compared by identity to notice outdated work. Progress and errors go
 * to a small store for the interface, while isSaving lives in the shared view state and blocks the
 * other commands. The events tell the session which document is stored and which write the window
 * has to wait for.
 */
import { messageOf } from '#contracts/base/message-of';
import type { CaptureExportFormat, CaptureExportSettings, CaptureManifest } from '#contracts/project/capture-manifest';
import { type AppUiError, createAppUiError } from '#page-services/app-ui-error';
import { trackEvent } from '#page-services/diagnostics/analytics';
import { getPageBridge } from '#page-services/page-bridge';
import { createStore } from '#page-services/store';
import type { CaptureEditorHandle } from '../controller/capture-editor-handle';
import { normalizeCaptureExportFormat } from '../document/capture-defaults';
import { resetExportScale } from '../document/flatten';
import type { CaptureOutputEvents } from '../session/capture-output-events';
import { isInProject } from '../source/capture-bitmap';
import { inlineBlobAssets } from '../source/embed-images';
import { CanvasTooLargeError, type ComposedImage, composeCaptureExport } from './compose-capture-export';
import { explainOutputFailure, OUTPUT_FAILURES } from './output-failures';

type ProjectAction = 'save' | 'save_as' | 'auto_save_after_export' | 'save_from_export_dialog' | 'open';

/**
 * Either a save on request or one that belongs to an exported file. The presence of autoSave tells
 * them apart, and the fields go into the bridge request as they are.
 */
type ProjectPlace = { saveAs: boolean } | { autoSave: true; exportedFilePath: string };

interface CaptureOutputState {
  copy: 'idle' | 'copying' | 'copied' | 'error';
  isExporting: boolean;
  error: AppUiError | null;
  /**
   * Set after an export has finished, including the attempt to save its project.
   */
  exported: (ExportedPicture & { isProjectSaved: boolean }) | null;
}

interface ExportedPicture {
  filePath: string;
  /** Document from which the picture was made. */
  document: CaptureManifest;
}

export type CaptureOutput = ReturnType<typeof createCaptureOutput>;

const COPY_RESULT_SHOWN_MS = 1500;

/**
 * Overrides settings on a copy, so the document itself keeps its format and scale.
 */
const composeWith = (document: CaptureManifest, settings: Partial<CaptureExportSettings>) =>
  composeCaptureExport({ ...document, exportSettings: { ...document.exportSettings, ...settings } });

/**
 * Replaces a picture extension and keeps other dots: /shots/Login.final.JPG becomes
 * Login.final.png for PNG. A path without a slash works too, because lastIndexOf then gives -1 and
 * the slice starts at 0.
 */
const suggestName = (pngPath: string, format: CaptureExportFormat) =>
  `${pngPath.slice(pngPath.lastIndexOf('/') + 1).replace(/\.(png|jpe?g)$/i, '')}.${format}`;

/**
 * The reason is added only to failures, since spreading false adds nothing.
 */
const trackProjectAction = (action: ProjectAction, success: boolean) =>
  trackEvent('project_action', {
    action,
    success,
    ...(!success && { reason: 'write_failed' }),
    project_type: 'capture',
  });

/**
 * Marks a failure of writing the file, as opposed to one of composing the picture, so that the
 * user gets the fitting message.
 */
class ExportWriteError extends Error {}

function explainExportFailure(error: unknown): AppUiError {
  if (error instanceof CanvasTooLargeError) return OUTPUT_FAILURES.tooLarge;
  return error instanceof ExportWriteError ? OUTPUT_FAILURES.exportWrite : OUTPUT_FAILURES.export;
}

/** Creates the commands that copy, save and export the screenshot, and that open and save projects. */
export function createCaptureOutput(
  { store, view, flatten, hasDamagedManifest }: CaptureEditorHandle,
  events: CaptureOutputEvents,
  resolveAutoSaveAfterExport: () => Promise<boolean>,
) {
  const state = createStore<CaptureOutputState>({
    copy: 'idle',
    isExporting: false,
    error: hasDamagedManifest ? OUTPUT_FAILURES.damagedManifest : null,
    exported: null,
  });
  // The last composed picture, so that copying and then exporting an unchanged document as PNG
  // composes it once.
  let lastComposed: { document: CaptureManifest; format: CaptureExportFormat; image: ComposedImage } | null = null;
  /** Document at the last press on Copy. */
  let copiedDocument = store.getDocument();
  let copyResetTimer: ReturnType<typeof setTimeout> | undefined;

  const isSaving = () => view.getState().isSaving;
  async function composeOnce(document: CaptureManifest, format: CaptureExportFormat): Promise<ComposedImage> {
    // Identity is enough as long as each edit creates a new document object. The scale needs no
    // comparison of its own because it is part of the document.
    if (lastComposed?.document === document && lastComposed.format === format) return lastComposed.image;
    const image = await composeWith(document, { format });
    lastComposed = { document, format, image };
    return image;
  }

  const showFailure = async (failure: AppUiError) =>
    state.update({ error: await explainOutputFailure(failure, store.getDocument()) });

  // Makes the finished picture the base for further editing. Call it only after the file has been
  // written, or the layers would be merged without a picture that contains them. Only the size is
  // passed on, not the bytes.
  function continueWithImage(document: CaptureManifest, { bytes: _, ...size }: ComposedImage): void {
    flatten(document, size);
    view.update({ cropMode: null });
    events.onImageSaved();
  }

  /**
   * Puts the picture of the last press on the clipboard. Starts again if the user has edited the document and pressed
   * again in the meantime, perhaps to cover a password.
   */
  async function fillClipboard(): Promise<{ bytes: Uint8Array; document: CaptureManifest }> {
    const document = copiedDocument;
    const { bytes } = await composeOnce(document, 'png');
    // Skips the write, so that a picture already outdated never reaches the clipboard from here.
    if (document !== copiedDocument) return fillClipboard();
    const answer = await getPageBridge().captureEditorCopyToClipboard({ pngData: bytes });
    // A press during the write leaves the old picture on the clipboard, so it has to be
    // overwritten before success is reported. The old answer no longer matters, even if it was an
    // error.
    if (document !== copiedDocument) return fillClipboard();
    if (!answer.ok) throw new Error(answer.error);
    return { bytes, document };
  }

  // Reports failure as false instead of rejecting, because the promise goes to onOutputStarted.
  async function writeCopy(): Promise<boolean> {
    // A timer left from the previous copy would otherwise set the state to idle in the middle of
    // this one.
    clearTimeout(copyResetTimer);
    state.update({ copy: 'copying' });
    try {
      const { bytes, document } = await fillClipboard();
      trackEvent('capture_copied', { source: 'editor' });
      // Reports the document that was really copied, which can be newer than the one at the first
      // press.
      events.onCopied(bytes, document);
      events.onProjectSafe(document);
      state.update({ copy: 'copied' });
      return true;
    } catch (error) {
      console.error('[capture-editor] copy failed:', error);
      state.update({ copy: 'error' });
      return false;
    } finally {
      // Success and failure are both shown for 1500 ms, counted from the end of the copy.
      copyResetTimer = setTimeout(() => state.update({ copy: 'idle' }), COPY_RESULT_SHOWN_MS);
    }
  }

  async function writeImage(): Promise<boolean> {
    // Set before the first wait, so a second command can't slip in between.
    view.update({ isSaving: true });
    try {
      const document = store.getDocument();
      // Composed at scale 1 whatever the export scale is, and therefore without the cache of
      // composeOnce, which uses the document's scale.
      const image = await composeWith(document, { format: 'png', scale: 1 });
      // Must finish before the bridge replaces the file, since it needs to know the new bytes
      // beforehand.
      await events.beforeReplacing(image.bytes);
      const answer = await getPageBridge().saveCaptureImage({ pngData: image.bytes });
      if (!answer.ok) throw new Error(answer.error);
      continueWithImage(document, image);
      return true;
    } catch (error) {
      console.error('[capture-editor] save failed:', error);
      await showFailure(OUTPUT_FAILURES.save);
      return false;
    } finally {
      view.update({ isSaving: false });
    }
  }

  /**
   * Makes the window wait for a save or export before it closes. Closing would discard the edits that are just being
   * written.
   */
  function closeAfter<Result>(writing: Promise<Result>): Promise<Result> {
    // Turns a rejection into false for the waiting window, while the caller still receives the
    // original promise with its error.
    const hasSucceeded = writing.then(
      () => true,
      () => false,
    );
    events.onOutputStarted(hasSucceeded);
    return writing;
  }

  async function storeProject(document: CaptureManifest, place: ProjectPlace): Promise<string | null> {
    // Blob URLs are valid only within this page's lifetime, so their contents have to be embedded
    // before the manifest is written.
    const manifestJson = JSON.stringify(await inlineBlobAssets(document));
    const answer = await getPageBridge().saveCaptureProject({ manifestJson, ...place });
    if ('cancelled' in answer) return null;
    if (!answer.ok) throw new Error(answer.error);
    // The save can move the picture to a new path. The returned function applies that path to the
    // document that was saved, which may be older than the current one.
    const updatePicturePath = store.movePicture(answer.pngPath);
    events.onProjectSafe(updatePicturePath(document));
    return answer.projectDir;
  }

  /** Saves the project. Returns its folder, or null if nothing was saved. */
  async function writeProject(
    action: ProjectAction,
    place: ProjectPlace,
    document = store.getDocument(),
  ): Promise<string | null> {
    const isAfterExport = 'autoSave' in place;
    try {
      const projectDir = await closeAfter(storeProject(document, place));
      // A cancelled dialog gives null and is counted neither as success nor as failure.
      if (projectDir !== null) trackProjectAction(action, true);
      return projectDir;
    } catch (error) {
      console.error(`[capture-editor] save project ${isAfterExport ? 'after export ' : ''}failed:`, error);
      trackProjectAction(action, false);
      await showFailure(isAfterExport ? OUTPUT_FAILURES.projectAfterExport : OUTPUT_FAILURES.project);
      return null;
    }
  }

  // Saves the document from which the picture was made, even if the user has edited since, so that
  // project and picture match.
  const writeProjectOfExport = (action: ProjectAction, { filePath, document }: ExportedPicture) =>
    writeProject(action, { autoSave: true, exportedFilePath: filePath }, document);

  /** Writes an exported picture. Returns the path that the user has chosen, or null if the user has cancelled. */
  async function storeExport(document: CaptureManifest, format: CaptureExportFormat, image: ComposedImage) {
    const suggestedName = suggestName(document.pngPath, format);
    const answer = await getPageBridge().captureEditorExport({ imageData: image.bytes, format, suggestedName });
    if ('cancelled' in answer) return null;
    if (!answer.ok) throw new ExportWriteError(answer.error);
    // Continues with the exported picture if the user has saved it over the screenshot's file.
    if (answer.path === document.pngPath) continueWithImage(resetExportScale(document), image);
    else events.onProjectSafe(document);
    return answer.path;
  }

  async function writeExport(): Promise<void> {
    const document = store.getDocument();
    const format = normalizeCaptureExportFormat(document.exportSettings.format);
    const image = await composeOnce(document, format);
    // Stores the picture's fingerprint now, because the user may choose the screenshot's own file as the destination.
    if (format === 'png' && !isInProject(document)) await events.beforeReplacing(image.bytes);
    // Starts again if the user has edited the document in the meantime. The picture may replace the screenshot, and
    // would lack those edits.
    if (document !== store.getDocument()) return writeExport();
    const filePath = await closeAfter(storeExport(document, format, image));
    // Cancelling ends quietly, without an event or a result dialog.
    if (filePath === null) return;
    trackEvent('capture_exported', { format });
    const exported = { filePath, document };
    const isProjectSaved =
      (await resolveAutoSaveAfterExport()) && (await writeProjectOfExport('auto_save_after_export', exported)) !== null;
    // Waits for the project save, because isProjectSaved must be final here. It is false if
    // automatic saving is off, was cancelled or has failed.
    state.update({ exported: { ...exported, isProjectSaved } });
  }

  async function exportImage(): Promise<void> {
    // Check and flag run without a wait in between, so a double press starts one export.
    if (isSaving() || state.getState().isExporting) return;
    state.update({ isExporting: true });
    try {
      await writeExport();
    } catch (error) {
      console.error('[capture-editor] export failed:', error);
      await showFailure(explainExportFailure(error));
    } finally {
      state.update({ isExporting: false });
    }
  }

  async function openProject(): Promise<void> {
    if (isSaving()) return;
    try {
      const answer = await getPageBridge().openCaptureProject();
      // An answer with neither an error nor ok, such as a closed dialog, passes without a message.
      if ('error' in answer) throw new Error(answer.error);
      if (answer.ok) trackProjectAction('open', true);
    } catch (error) {
      state.update({ error: createAppUiError("Couldn't open project", messageOf(error)) });
    }
  }

  async function saveProject(saveAs: boolean): Promise<void> {
    if (!isSaving()) await writeProject(saveAs ? 'save_as' : 'save', { saveAs });
  }

  return {
    state,
    copy() {
      if (isSaving()) return;
      // Updated even while a copy is running. The running fillClipboard notices the change and
      // starts again, so no second writeCopy is needed.
      copiedDocument = store.getDocument();
      if (state.getState().copy !== 'copying') events.onOutputStarted(writeCopy());
    },
    /**
     * Saves a project with its layers. The PNG of a screenshot outside a project is replaced by the finished picture.
     */
    save() {
      // The project path registers its own write through closeAfter, whereas writeImage has to be
      // registered here.
      if (isInProject(store.getDocument())) void saveProject(false);
      else if (!isSaving()) events.onOutputStarted(writeImage());
    },
    exportImage,
    openProject,
    saveProject,
    saveExportedProject: (exported: ExportedPicture) => writeProjectOfExport('save_from_export_dialog', exported),
  };
}
