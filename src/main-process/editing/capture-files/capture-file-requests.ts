/** Handles the screenshot editor's requests to save, export, copy and open files. */
import { existsSync } from 'node:fs';
import path from 'node:path';
import { app, shell, type WebContents } from 'electron';
import { isOneOf } from '#contracts/base/is-one-of';
import { isSameValue } from '#contracts/base/is-same-value';
import { isJsonObject } from '#contracts/base/json';
import { messageOf } from '#contracts/base/message-of';
import { createSerialQueue } from '#contracts/base/serial-queue';
import type { CaptureSaveReason } from '#contracts/editing/editor-launch';
import { fingerprintPng } from '#contracts/editing/png-fingerprint';
import {
  CAPTURE_EXPORT_FORMATS,
  type CaptureExportFormat,
  type CaptureManifest,
} from '#contracts/project/capture-manifest';
import { appState, appWindows } from '../../app-state';
import { writePngToClipboard } from '../../copy-to-clipboard';
import { buildDefaultProjectPath } from '../../library/default-paths';
import { buildUniquePath } from '../../library/unique-path';
import { hasPngSignature } from '../../png-file';
import { services } from '../../services';
import { assertManagedWritePath } from '../../shell/files/managed-paths';
import { writeFileAtomic } from '../../shell/files/write-file-atomic';
import { assertAbsolutePath, assertUint8ArrayLike } from '../../shell/ipc/argument-validators';
import { registerIpc, sendToAllWindows } from '../../shell/ipc/register-ipc';
import { isActiveCaptureEditorSender } from '../../shell/ipc/sender-windows';
import { choosePathToSave } from '../../shell/windows/file-panels';
import { getOpenCapture, type OpenCapture, type OwnProject, readPictureFile } from '../capture-editor';
import {
  assertFolderIsThere,
  forgetStoredEdits,
  getBundleOfPng,
  restoreSavedEdits,
  writeStoredEdits,
} from '../capture-manifests';
import { openScreenshot } from '../open-screenshot';
import {
  BUNDLE_MANIFEST_NAME,
  BUNDLE_PNG_NAME,
  classifyBundle,
  isLumarekProjectPath,
  LUMAREK_PROJECT_EXTENSION,
  registerProjectRoots,
  resolveRealPath,
} from '../project-paths';
import { showOpenProjectDialog, showSaveProjectDialog, warnItemIsMissing } from '../projects/project-dialogs';
import { keepEditsSavedByPage, readEditsToRestore, rebaseSessionOfPage } from '../recovery/page-sessions';
import { warnOfLostWork } from '../recovery/reopen-editor';
import { writeCaptureBundle } from './capture-bundle';
import { mayReplaceEdits, storeOwnEditHashes } from './own-edits';

type Payload = Record<string, unknown>;

const CANCELLED = { ok: false, cancelled: true } as const;

const STILL_OPEN = 'Your edits are still open in the editor.';

const EXPORT_FILTERS: Record<CaptureExportFormat, Electron.FileFilter> = {
  png: { name: 'PNG image', extensions: ['png'] },
  jpg: { name: 'JPEG image', extensions: ['jpg'] },
};

/** Runs writes in order of their requests, since an autosave and a project save may write the same manifest. */
const enqueueWrite = createSerialQueue();

function readManifest({ manifestJson }: Payload): CaptureManifest {
  if (typeof manifestJson !== 'string') throw new Error('Invalid payload.');
  try {
    const manifest: unknown = JSON.parse(manifestJson);
    if (isJsonObject(manifest)) return manifest as unknown as CaptureManifest;
  } catch {
    // Ignores invalid JSON here, because it leads to the error below, like any other invalid value.
  }
  throw new Error('Invalid capture manifest.');
}

/** Runs a follow-up step whose failure must not make the write look failed. */
async function logFailure(note: string, work: () => unknown): Promise<void> {
  try {
    await work();
  } catch (error) {
    console.warn(`[capture-editor] ${note}`, error);
  }
}

const announceNewPixels = (pngPath: string) =>
  logFailure('Failed to refresh the thumbnail:', () => {
    const receipt = services.receipts.touchThumbnail(pngPath);
    if (receipt) sendToAllWindows('dashboard:receipt-updated', receipt);
  });

/**
 * Writes a file after all earlier writes. The path is determined last, because an earlier save may have moved the
 * screenshot.
 */
const writeManagedFile = <Result>(
  getPath: () => string,
  label: string,
  write: (filePath: string) => Promise<Result>,
): Promise<Result> =>
  enqueueWrite(async () => {
    const filePath = getPath();
    await assertManagedWritePath(filePath, label);
    return write(filePath);
  });

/** Stores which picture must be opened with the page's edits after a crash. */
function recoverFrom(pngPath: string, { data }: OpenCapture, sender: WebContents): Promise<void> {
  const { captureTimestamp, captureMode, defaultSource } = data;
  return logFailure('Failed to rebase recovery after save:', () =>
    rebaseSessionOfPage(sender.id, { pngPath, captureTimestamp, captureMode, defaultSource }),
  );
}

/**
 * Reads the screenshot's picture. If its file is gone, returns the picture that the editor still shows, so that the user
 * can save the work elsewhere.
 */
async function readPicture({ data, picture }: OpenCapture): Promise<Buffer> {
  try {
    return await readPictureFile(data.pngPath);
  } catch (error) {
    const shownPicture = (error as NodeJS.ErrnoException).code === 'ENOENT' ? await picture : null;
    if (shownPicture === null) throw error;
    return shownPicture;
  }
}

/** Saves the edits in the project. Returns false if the user keeps newer edits from elsewhere. */
async function storeInProject(
  project: OwnProject,
  manifest: CaptureManifest,
  reason: CaptureSaveReason,
  { id: pageId }: WebContents,
): Promise<boolean> {
  if (!(await mayReplaceEdits(project, reason))) return false;
  const manifestPath = path.join(project.dir, BUNDLE_MANIFEST_NAME);
  await writeStoredEdits(manifestPath, manifest, (write) => storeOwnEditHashes(project, write, pageId));
  return true;
}

async function saveManifest(capture: OpenCapture, payload: Payload, sender: WebContents) {
  const manifest = readManifest(payload);
  const reason = payload.reason === 'discard' ? 'discard' : 'autosave';
  return writeManagedFile(
    () => capture.manifestPath,
    'manifestPath',
    async (manifestPath) => {
      const { project } = capture;
      if (path.dirname(manifestPath) !== project?.dir) await writeStoredEdits(manifestPath, manifest);
      else if (!(await storeInProject(project, manifest, reason, sender))) return CANCELLED;
      capture.storedManifest = manifest;
      return { ok: true, path: manifestPath } as const;
    },
  );
}

/**
 * Saves the edits that are drawn into this picture in the screenshot's project, because the editor is about to lose its
 * layers. Keeps newer edits from elsewhere without asking, since the user is saving the picture and not the project.
 */
async function keepLayersInProject({ project, storedManifest }: OpenCapture, png: Uint8Array, sender: WebContents) {
  if (!project || project.isOfExport || !storedManifest) return;
  const { composedFingerprint, ...manifest } = storedManifest;
  // Skips older edits. The page couldn't store the latest ones if the disk is full.
  if (composedFingerprint !== fingerprintPng(png) || isSameValue(manifest, project.savedManifest)) return;
  await enqueueWrite(() => storeInProject(project, manifest, 'discard', sender));
}

/**
 * Replaces the screenshot's file with the flattened picture. If the screenshot was also saved as a project, the editor
 * stops using that project, which keeps the original picture and its layers. A later save or recovery would otherwise
 * overwrite them with the flattened picture.
 */
async function replacePicture(capture: OpenCapture, pngData: Uint8Array, sender: WebContents): Promise<void> {
  const projectDir = getBundleOfPng(capture.data.pngPath);
  if (projectDir) throw new Error(`"${projectDir}" keeps its picture without the layers. Save the project instead.`);
  await keepEditsSavedByPage(sender.id, capture);
  await logFailure('Failed to keep the layers in the project:', () => keepLayersInProject(capture, pngData, sender));
  await writeManagedFile(
    () => capture.data.pngPath,
    'capturePath',
    async (pngPath) => {
      assertFolderIsThere(path.dirname(pngPath));
      await writeFileAtomic(pngPath, pngData);
      capture.picture = Promise.resolve(Buffer.from(pngData));
    },
  );
  if (!capture.project) return;
  capture.project = null;
  await recoverFrom(capture.data.pngPath, capture, sender);
}

async function saveImage(capture: OpenCapture, payload: Payload, sender: WebContents) {
  const pngData = assertUint8ArrayLike(payload.pngData, 'pngData');
  if (!hasPngSignature(pngData)) throw new Error('Save data is not a PNG image.');
  await replacePicture(capture, pngData, sender);
  await announceNewPixels(capture.data.pngPath);
  return { ok: true } as const;
}

/**
 * Returns where to save the project, or null if the user cancels or must first decide about lost work in the project to
 * be replaced. Also null if the present project has been moved: saving would create a second one under the old name.
 */
async function chooseProjectDir(capture: OpenCapture, { projectDir, autoSave, exportedFilePath, saveAs }: Payload) {
  if (typeof projectDir === 'string') {
    // Accepts only a folder that the page can access already, because pages get access to all of it afterwards.
    const realDir = await assertManagedWritePath(assertAbsolutePath(projectDir, 'projectDir'), 'projectDir');
    if (!isLumarekProjectPath(realDir)) throw new Error('Project path must end in .lumarek.');
    return realDir;
  }
  if (autoSave) return buildDefaultProjectPath('Screenshot', exportedFilePath);
  if (!saveAs && capture.project) {
    const { dir } = capture.project;
    if (existsSync(dir)) return dir;
    await warnItemIsMissing(dir, `${STILL_OPEN} Put it back to where it was, or choose "Save Project As…".`);
    return null;
  }
  const name = path.basename(capture.data.pngPath).replace(/\.png$/i, '') || 'screenshot';
  // Suggests an unused name. With the name of an existing project, the save dialog would open that project.
  const defaultPath = buildUniquePath(app.getPath('documents'), name + LUMAREK_PROJECT_EXTENSION);
  const options = { title: 'Save capture project', defaultPath };
  const { projectDir: chosenDir } = await showSaveProjectDialog(options, appWindows.captureEditor);
  const isRefused = chosenDir !== null && (await warnOfLostWork('capture', path.join(chosenDir, BUNDLE_PNG_NAME)));
  return isRefused ? null : chosenDir;
}

/** Makes the editor continue in the newly saved project, to which all later autosaves go. */
async function continueInProject(
  capture: OpenCapture,
  { dir: projectDir }: OwnProject,
  manifest: CaptureManifest,
  oldOwnEdits: readonly string[],
  pageId: number,
) {
  const { manifestPath: oldPath } = capture;
  const manifestPath = path.join(projectDir, BUNDLE_MANIFEST_NAME);
  const data = { ...capture.data, pngPath: path.join(projectDir, BUNDLE_PNG_NAME) };
  Object.assign(capture, { data, manifestPath, storedManifest: manifest });
  await keepEditsSavedByPage(pageId, capture);
  if ((await resolveRealPath(manifestPath)) === (await resolveRealPath(oldPath))) return;
  await logFailure('Failed to give the old project its edits back:', async () => {
    const oldEdits = await readEditsToRestore(pageId, oldPath);
    if (oldEdits) await restoreSavedEdits(oldEdits, oldOwnEdits);
  });
}

async function saveProject(capture: OpenCapture, payload: Payload, sender: WebContents) {
  const manifest = readManifest(payload);
  const projectDir = await chooseProjectDir(capture, payload);
  if (projectDir === null) return CANCELLED;
  await registerProjectRoots(projectDir);
  const isFromProject = getBundleOfPng(capture.data.pngPath) !== null;
  const isOfExport = payload.autoSave === true;
  const replacedPicture = isOfExport ? capture.replacedByExport : null;
  const hasChosenProject = capture.project !== null && !capture.project.isOfExport;
  // Saves the project as a copy if the editor continues with the flattened picture or with the project that the user
  // has chosen.
  const isCopy = isOfExport && (replacedPicture !== null || hasChosenProject);
  const isWritten = await enqueueWrite(async () => {
    const oldProject = capture.project;
    if (projectDir === oldProject?.dir && !(await mayReplaceEdits(oldProject, 'save'))) return false;
    const project: OwnProject = {
      dir: projectDir,
      ownEdits: [],
      keepsNewerEdits: false,
      savedManifest: manifest,
      isOfExport,
    };
    const { pngPath } = capture.data;
    // A missing picture is reported when its own project is saved. Only another project gets the picture from memory.
    const isSavedInPlace = projectDir === path.dirname(pngPath);
    const png = replacedPicture ?? (await (isSavedInPlace ? readPictureFile(pngPath) : readPicture(capture)));
    await writeCaptureBundle(projectDir, png, manifest, async (write) => {
      if (!isCopy) await storeOwnEditHashes(project, write, sender.id);
    });
    if (isCopy) return true;
    capture.project = project;
    if (isFromProject) await continueInProject(capture, project, manifest, oldProject?.ownEdits ?? [], sender.id);
    return true;
  });
  if (!isWritten) return CANCELLED;
  await logFailure('Failed to list the saved project:', () => services.savedProjects.record(projectDir));
  // Makes a recovery after a crash open the project, if the user has saved it. The project of an exported picture isn't
  // used.
  if (!isCopy && !isOfExport) await recoverFrom(path.join(projectDir, BUNDLE_PNG_NAME), capture, sender);
  return { ok: true, projectDir, pngPath: capture.data.pngPath } as const;
}

/**
 * Saves the latest edits in the screenshot's project, too. Otherwise, the user would lose them by deleting the PNG
 * outside the project.
 */
async function completeProject(capture: OpenCapture, payload: Payload, sender: WebContents) {
  const { project } = capture;
  if (!project || project.isOfExport || getBundleOfPng(capture.data.pngPath)) {
    return { ok: true, projectDir: null } as const;
  }
  const manifest = readManifest(payload);
  const isComplete =
    isSameValue(manifest, project.savedManifest) ||
    (await enqueueWrite(() => storeInProject(project, manifest, 'autosave', sender)));
  if (!isComplete) return CANCELLED;
  project.savedManifest = manifest;
  return { ok: true, projectDir: project.dir } as const;
}

async function openProject(sender: WebContents) {
  const { projectDir } = await showOpenProjectDialog(sender, {
    title: 'Open capture project',
    defaultPath: app.getPath('documents'),
  });
  if (projectDir === null) return CANCELLED;
  if (!isLumarekProjectPath(projectDir)) throw new Error('The selected file is not an Lumarek project.');
  if ((await classifyBundle(projectDir)) !== 'capture')
    throw new Error('No screenshot.png found in the selected project.');
  // Counts as cancelled if the user keeps another screenshot open.
  if (!(await openScreenshot(path.join(projectDir, BUNDLE_PNG_NAME)))) return CANCELLED;
  await logFailure('Failed to list the opened project:', () => services.savedProjects.record(projectDir));
  return { ok: true, projectDir } as const;
}

async function exportImage(capture: OpenCapture, payload: Payload, sender: WebContents) {
  const { pngPath } = capture.data;
  const imageData = assertUint8ArrayLike(payload.imageData, 'imageData');
  const format = isOneOf(CAPTURE_EXPORT_FORMATS, payload.format) ? payload.format : 'png';
  const suggested = typeof payload.suggestedName === 'string' ? payload.suggestedName : '';
  const name = path.basename(suggested) || `${path.parse(pngPath).name || 'screenshot'}.${format}`;
  const folder = appState.preferences.captureEditorExportFolder;
  const chosenPath = await choosePathToSave(appWindows.captureEditor, {
    title: 'Export screenshot',
    defaultPath: folder ? path.join(folder, name) : name,
    filters: [EXPORT_FILTERS[format]],
  });
  if (chosenPath === null || (await warnOfLostWork('capture', chosenPath))) return CANCELLED;
  // Looks up the real path, because macOS may spell the file's name differently from what the user has typed.
  const place = await resolveRealPath(chosenPath);
  if (getBundleOfPng(place))
    throw new Error(`"${place}" belongs to a project, which keeps its picture without layers.`);
  const isItself = place === (await resolveRealPath(pngPath));
  const filePath = isItself ? pngPath : chosenPath;
  capture.replacedByExport = isItself ? await readPicture(capture) : null;
  if (isItself) await replacePicture(capture, imageData, sender);
  else {
    await enqueueWrite(() => writeFileAtomic(filePath, imageData));
    // Deletes edits that are stored for this path. They belong to the picture that was replaced.
    await Promise.all([filePath, place].map(forgetStoredEdits));
  }
  await announceNewPixels(filePath);
  if (appState.preferences.revealExportsAfterSave) shell.showItemInFolder(filePath);
  return { ok: true, path: filePath } as const;
}

async function copyImage(_capture: OpenCapture, payload: Payload) {
  const { buffer, byteOffset, byteLength } = assertUint8ArrayLike(payload.pngData, 'pngData');
  writePngToClipboard(Buffer.from(buffer, byteOffset, byteLength));
  return { ok: true } as const;
}

function answerFailure(logLine: string, error: unknown) {
  console.error(logLine, error);
  return { ok: false, error: messageOf(error) } as const;
}

/** Creates a handler that only accepts requests from the open screenshot's page, and returns errors as results. */
const forOpenCapture =
  <Answer>(logLine: string, work: (capture: OpenCapture, payload: Payload, sender: WebContents) => Promise<Answer>) =>
  async ({ sender }: { sender: WebContents }, payload: unknown) => {
    const capture = isActiveCaptureEditorSender(sender) ? getOpenCapture() : null;
    if (!capture) return { ok: false, error: 'No active capture editor session.' } as const;
    return work(capture, isJsonObject(payload) ? payload : {}, sender).catch((error) => answerFailure(logLine, error));
  };

export function registerCaptureFileRequests(): void {
  registerIpc('capture-editor:save-manifest', forOpenCapture('[capture-flow] manifest save failed:', saveManifest));
  registerIpc('capture-editor:save-image', forOpenCapture('[capture-editor] save image failed:', saveImage));
  registerIpc(
    'capture-editor:save-project',
    forOpenCapture('[capture-editor] save-project failed:', (capture, payload, sender) =>
      capture.enqueueProjectSave(() => saveProject(capture, payload, sender)),
    ),
  );
  registerIpc(
    'capture-editor:complete-project',
    forOpenCapture('[capture-editor] complete-project failed:', completeProject),
  );
  registerIpc('capture-editor:export', forOpenCapture('[capture-editor] export failed:', exportImage));
  registerIpc('capture-editor:copy-to-clipboard', forOpenCapture('[capture-editor] copy failed:', copyImage));
  registerIpc('capture-editor:open-project', ({ sender }) =>
    openProject(sender).catch((error) => answerFailure('[capture-editor] open-project failed:', error)),
  );
}
