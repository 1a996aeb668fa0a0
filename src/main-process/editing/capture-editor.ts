import { mkdir, readFile } from 'node:fs/promises';
import path from 'node:path';
import { type BrowserWindow, screen } from 'electron';
import { createSerialQueue, type SerialQueue } from '#contracts/base/serial-queue';
import type { CaptureEditorLaunchData } from '#contracts/editing/editor-launch';
import type { CaptureManifest } from '#contracts/project/capture-manifest';
import { appState, appWindows, isLiveWindow } from '../app-state';
import { parseLumarekFileStem } from '../library/file-stem';
import { probePixelsPerPoint, probePngDimensions, probePngFingerprint } from '../png-file';
import { services } from '../services';
import { getCaptureManifestStore } from '../shell/files/managed-folders';
import { assertManagedReadPath, registerManagedRoot } from '../shell/files/managed-paths';
import { registerIpc } from '../shell/ipc/register-ipc';
import { isActiveCaptureEditorSender } from '../shell/ipc/sender-windows';
import { openStoredWallpaper } from './capture-files/stored-wallpaper';
import { forgetUnlistedEdits, getBundleOfPng, hashEditsIn, loadCaptureManifest } from './capture-manifests';
import { closeEditorWindow, openEditorWindow, type RecoveredSession, showEditorWindow } from './editor-windows';
import { registerProjectRoots, resolveRealPath } from './project-paths';
import { normalizeInitialFrameStyle } from './recording-launch-data';
import { getLaunchPayloadOfPage, readSessionOfPage, toRecoveredSession } from './recovery/page-sessions';

export type CaptureFacts = Pick<
  CaptureEditorLaunchData,
  'captureMode' | 'displayDimensions' | 'defaultSource' | 'initialFrameStyle'
>;

/** The project that the open screenshot was opened from or saved as. */
export interface OwnProject {
  readonly dir: string;
  /** Hashes of the edits that this editor has last read or written. Edits with any other hash were saved elsewhere. */
  ownEdits: string[];
  /**
   * True if the user has decided to keep newer edits from elsewhere. Autosaves then skip the project until the next
   * explicit save.
   */
  keepsNewerEdits: boolean;
  /**
   * The edits that were last saved in the project, for a screenshot that also has a file outside it. Null if unknown,
   * as after a recovery.
   */
  savedManifest: CaptureManifest | null;
  /**
   * True if the project was saved automatically with an exported picture. The next export may then replace the project.
   */
  readonly isOfExport: boolean;
}

/**
 * The screenshot that is being edited. Its picture is either in a project, which keeps the original and its layers, or
 * in a file that may be replaced by the flattened picture.
 */
export interface OpenCapture {
  data: CaptureEditorLaunchData;
  manifestPath: string;
  /** The edits of the screenshot as they are stored on disk. */
  storedManifest: CaptureManifest | null;
  readonly recovery: RecoveredSession | null;
  /**
   * The screenshot's project, or null before the first save and after a flattened picture has replaced the screenshot's
   * file.
   */
  project: OwnProject | null;
  /** Content of the picture's file when it was opened or last replaced. Null if it couldn't be read. */
  picture: Promise<Buffer | null>;
  /** The original picture if the last export has replaced its file. Saved in the project of that export. */
  replacedByExport: Buffer | null;
  /** Runs one project save at a time, because each may first ask where to save, which affects the next one. */
  readonly enqueueProjectSave: SerialQueue;
}
let openCapture: OpenCapture | null = null;

export const getOpenCapture = (): OpenCapture | null => openCapture;

/** Whether the open screenshot belongs to this project. */
export async function isProjectOfOpenCapture(folder: string): Promise<boolean> {
  const projectDir = openCapture?.project?.dir;
  return projectDir !== undefined && (await resolveRealPath(projectDir)) === (await resolveRealPath(folder));
}

/** Reads the time of a screenshot from its default file name, in the present or the older format. */
export function getCaptureTimestampFromPath(pngPath: string): number | null {
  const olderName = /screencapture-(\d+)/.exec(pngPath);
  return parseLumarekFileStem(pngPath) ?? (olderName && Number(olderName[1]));
}

const getCaptureTimestampFromManifest = (manifest: CaptureManifest | null): number | null =>
  Number.isFinite(manifest?.captureTimestamp) ? manifest!.captureTimestamp : null;

/** Returns the highest scale factor of all displays, as a fallback for a picture without a resolution. */
const getHighestScaleFactor = () => Math.max(...screen.getAllDisplays().map(({ scaleFactor }) => scaleFactor));

async function probePng(pngPath: string): Promise<Pick<CaptureEditorLaunchData, 'pngDimensions' | 'pngFingerprint'>> {
  const [size, pixelsPerPoint, pngFingerprint] = await Promise.all([
    probePngDimensions(pngPath),
    probePixelsPerPoint(pngPath),
    probePngFingerprint(pngPath),
  ]);
  const resolution = pixelsPerPoint
    ? { pixelsPerPoint }
    : { pixelsPerPoint: getHighestScaleFactor(), isResolutionGuessed: true };
  const pngDimensions = size && { ...size, ...resolution };
  return { pngDimensions, ...(pngFingerprint && { pngFingerprint }) };
}

async function readCapture(
  pngPath: string,
  captureTimestamp: number | undefined,
  facts: CaptureFacts,
  recovery: RecoveredSession | null,
): Promise<OpenCapture> {
  const projectDir = recovery?.projectDir ?? getBundleOfPng(pngPath);
  const foundEdits = projectDir && (await hashEditsIn(projectDir));
  const [png, { manifest: foundManifest, manifestPath, isDamaged }] = await Promise.all([
    probePng(pngPath),
    loadCaptureManifest(pngPath),
  ]);
  const storedManifest = foundManifest && (await openStoredWallpaper(foundManifest, path.dirname(manifestPath)));
  const timestamp =
    captureTimestamp ?? getCaptureTimestampFromManifest(storedManifest) ?? getCaptureTimestampFromPath(pngPath);
  const { captureMode, displayDimensions, defaultSource } = facts;
  const initialFrameStyle = normalizeInitialFrameStyle(facts.initialFrameStyle);
  const lostManifest = recovery?.checkpoint as CaptureManifest | null | undefined;
  const manifest = lostManifest ?? storedManifest;
  const data: CaptureEditorLaunchData = {
    pngPath,
    ...png,
    ...(timestamp !== null && { captureTimestamp: timestamp }),
    manifest,
    ...(lostManifest && { isRecovered: true }),
    ...(isDamaged && { hasDamagedManifest: true }),
    ...(captureMode && { captureMode }),
    ...(displayDimensions && { displayDimensions }),
    // Adds the initial frame only to a new screenshot, because stored edits already contain one.
    ...(defaultSource && !manifest && { defaultSource }),
    ...(initialFrameStyle && !manifest && { initialFrameStyle }),
    startWithSystemWallpaper: appState.preferences.startCaptureProjectsWithSystemWallpaper,
  };
  return {
    data,
    manifestPath,
    storedManifest,
    recovery,
    project:
      projectDir === null
        ? null
        : {
            dir: projectDir,
            ownEdits: recovery?.ownEdits ?? (foundEdits ? [foundEdits] : []),
            keepsNewerEdits: false,
            savedManifest: null,
            isOfExport: false,
          },
    picture: Promise.resolve(null),
    replacedByExport: null,
    enqueueProjectSave: createSerialQueue(),
  };
}

/** Allows the editor's page to read the picture and to write the picture and its edits. */
async function allowFolderAccess(pngPath: string): Promise<void> {
  const store = getCaptureManifestStore();
  await Promise.all([
    getBundleOfPng(pngPath) ? registerProjectRoots(path.dirname(pngPath)) : registerManagedRoot(path.dirname(pngPath)),
    registerManagedRoot(store),
    mkdir(store, { recursive: true }),
  ]);
}

/** Reads a screenshot's file, which must be in a folder that the editor's page may read. */
export const readPictureFile = async (pngPath: string): Promise<Buffer> =>
  readFile(await assertManagedReadPath(pngPath, 'capturePath'));

async function findEditorOf(pngPath: string): Promise<BrowserWindow | null> {
  const editor = appWindows.captureEditor;
  if (!openCapture || !isLiveWindow(editor)) return null;
  // Also looks at the project's picture, because the screenshot may have been saved as a project since it was opened.
  const base = getLaunchPayloadOfPage(editor.webContents.id);
  const openPaths = [openCapture.data.pngPath, ...(base === null ? [] : [JSON.parse(base).pngPath])];
  const [place, ...openPlaces] = await Promise.all([pngPath, ...openPaths].map(resolveRealPath));
  return openPlaces.includes(place!) && isLiveWindow(editor) ? editor : null;
}

/**
 * Opens a screenshot in the capture editor and closes the previous one. Returns false if the user keeps the previous
 * one open. If the screenshot is already open, its window comes to the front.
 */
export async function createCaptureEditorWindow(
  pngPath: string,
  captureTimestamp?: number,
  facts: CaptureFacts = {},
  recovery: RecoveredSession | null = null,
): Promise<boolean> {
  const openEditor = recovery ? null : await findEditorOf(pngPath);
  if (openEditor) {
    showEditorWindow(openEditor);
    return true;
  }
  if (!(await closeEditorWindow('capture'))) return false;
  const capture = await readCapture(pngPath, captureTimestamp, facts, recovery);
  const { manifest, startWithSystemWallpaper } = capture.data;
  // Imports the desktop wallpaper early, because the page of a new screenshot stays blank until it is available.
  if (manifest === null && startWithSystemWallpaper) services.desktopWallpaper.warmCurrentDesktopWallpaper();
  await allowFolderAccess(pngPath);
  // Reads the file while the window opens.
  capture.picture = readPictureFile(pngPath).catch(() => null);
  // Starts again if the user has opened another screenshot in the meantime, which must be closed first.
  if (isLiveWindow(appWindows.captureEditor)) {
    return createCaptureEditorWindow(pngPath, captureTimestamp, facts, recovery);
  }
  openCapture = capture;
  openEditorWindow('capture', {
    isShownByPage: false,
    opensSavedWork: recovery === null,
    handleClosed(end) {
      if (end === 'agreed') void forgetUnlistedEdits(pngPath);
      if (openCapture === capture) openCapture = null;
    },
  });
  await capture.picture;
  return true;
}

export function registerCaptureEditor(): void {
  registerIpc('consume-pending-capture-data', async ({ sender }) => {
    const data = isActiveCaptureEditorSender(sender) ? openCapture?.data : null;
    if (!data) return null;
    // Reads the unsaved edits of an editor's page that has reloaded, so that it continues with them.
    const session = await readSessionOfPage(sender.id);
    const manifest = session && (toRecoveredSession(session).checkpoint as CaptureManifest | null);
    if (!manifest) return data;
    // Leaves out the frame of a new screenshot, which the edits already contain. The picture is measured again, since a
    // save may have replaced it.
    const { initialFrameStyle: _style, displayDimensions: _area, ...unchanged } = data;
    return { ...unchanged, ...(await probePng(data.pngPath)), manifest, isRecovered: true };
  });
}
