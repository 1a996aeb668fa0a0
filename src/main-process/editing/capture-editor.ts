import { mkdir } from 'node:fs/promises';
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
import { registerManagedRoot } from '../shell/files/managed-paths';
import { registerIpc } from '../shell/ipc/register-ipc';
import { isActiveCaptureEditorSender } from '../shell/ipc/sender-windows';
import { openStoredWallpaper } from './capture-files/stored-wallpaper';
import { forgetStoredEdits, getBundleOfPng, hashEditsIn, loadCaptureManifest } from './capture-manifests';
import { closeEditorWindow, openEditorWindow, type RecoveredSession, showEditorWindow } from './editor-windows';
import { registerProjectRoots, resolvePlace } from './project-paths';
import { normalizeInitialFrameStyle } from './recording-launch-data';
import { getBaseOfPage, readSessionOfPage, toRecoveredSession } from './recovery/page-sessions';

export type CaptureFacts = Pick<
  CaptureEditorLaunchData,
  'captureMode' | 'displayDimensions' | 'defaultSource' | 'initialFrameStyle'
>;

/** The project that the open screenshot was opened from or saved as. */
export interface OwnProject {
  readonly dir: string;
  /** Hashes of its edits that this editor has last read or written. Any others are somebody else's. */
  ownEdits: string[];
  /** The user keeps somebody else's edits: no autosave goes to the project before the next save. */
  keepsNewerEdits: boolean;
  /** The edits of a loose screenshot that the project has. Null when they aren't known, as after a recovery. */
  savedManifest: CaptureManifest | null;
  /** Saved along with an exported picture. Only such a project gives way to the project of the next export. */
  readonly isOfExport: boolean;
}

/**
 * The screenshot that is being edited. Its picture, `data.pngPath`, lies in a project or is a loose file. A project keeps
 * the bare picture and its layers; only a loose file is ever replaced by a finished picture.
 */
export interface OpenCapture {
  data: CaptureEditorLaunchData;
  manifestPath: string;
  /** The content of the file at `manifestPath`. */
  storedManifest: CaptureManifest | null;
  readonly recovery: RecoveredSession | null;
  /** Null before the first project save, and again once a finished picture has replaced the loose file. */
  project: OwnProject | null;
  /** The screenshot's bare picture if the last export has replaced its file. The project of that export gets it. */
  replacedByExport: Buffer | null;
  /** One project save at a time: the one before it may ask for the place that the next one goes to. */
  readonly enqueueProjectSave: SerialQueue;
}
let openCapture: OpenCapture | null = null;

export const getOpenCapture = (): OpenCapture | null => openCapture;

/** Whether the next project save goes to this folder, also when there is no recovery session that would name it. */
export async function isProjectOfOpenCapture(folder: string): Promise<boolean> {
  const projectDir = openCapture?.project?.dir;
  return projectDir !== undefined && (await resolvePlace(projectDir)) === (await resolvePlace(folder));
}

/** From a default name, or from the one that older versions gave. */
export function getCaptureTimestampFromPath(pngPath: string): number | null {
  const olderName = /screencapture-(\d+)/.exec(pngPath);
  return parseLumarekFileStem(pngPath) ?? (olderName && Number(olderName[1]));
}

const getCaptureTimestampFromManifest = (manifest: CaptureManifest | null): number | null =>
  Number.isFinite(manifest?.captureTimestamp) ? manifest!.captureTimestamp : null;

/** A picture that doesn't name its resolution may be of any display here. */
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
    // These frame a new screenshot. One with stored edits has its frame already.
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
    replacedByExport: null,
    enqueueProjectSave: createSerialQueue(),
  };
}

/** The page reads the picture, and writes it and its edits. */
async function openFoldersToPage(pngPath: string): Promise<void> {
  const store = getCaptureManifestStore();
  await Promise.all([
    getBundleOfPng(pngPath) ? registerProjectRoots(path.dirname(pngPath)) : registerManagedRoot(path.dirname(pngPath)),
    registerManagedRoot(store),
    mkdir(store, { recursive: true }),
  ]);
}

async function findEditorOf(pngPath: string): Promise<BrowserWindow | null> {
  const editor = appWindows.captureEditor;
  if (!openCapture || !isLiveWindow(editor)) return null;
  // It may have been saved as a project since.
  const base = getBaseOfPage(editor.webContents.id);
  const openPaths = [openCapture.data.pngPath, ...(base === null ? [] : [JSON.parse(base).pngPath])];
  const [place, ...openPlaces] = await Promise.all([pngPath, ...openPaths].map(resolvePlace));
  return openPlaces.includes(place!) && isLiveWindow(editor) ? editor : null;
}

/**
 * Opens a screenshot in the capture editor, in place of the one that is open. False when its user keeps that one. The
 * open one itself comes forward: its edits go with its window.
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
  // The page stays blank until it has what lies behind a new screenshot.
  if (manifest === null && startWithSystemWallpaper) services.desktopWallpaper.warmCurrentDesktopWallpaper();
  await openFoldersToPage(pngPath);
  // Another one has been opened meanwhile.
  if (isLiveWindow(appWindows.captureEditor)) {
    return createCaptureEditorWindow(pngPath, captureTimestamp, facts, recovery);
  }
  openCapture = capture;
  openEditorWindow('capture', {
    isShownByPage: false,
    opensSavedWork: recovery === null,
    handleClosed(end) {
      // The edits of a screenshot in the library's list can be opened again from there. Nothing leads back to those of
      // any other.
      if (end === 'agreed' && !services.receipts.ownsFile(path.resolve(pngPath))) void forgetStoredEdits(pngPath);
      if (openCapture === capture) openCapture = null;
    },
  });
  return true;
}

export function registerCaptureEditor(): void {
  registerIpc('consume-pending-capture-data', async ({ sender }) => {
    const data = isActiveCaptureEditorSender(sender) ? openCapture?.data : null;
    if (!data) return null;
    // A page that has loaded itself again goes on with its edits.
    const session = await readSessionOfPage(sender.id);
    const manifest = session && (toRecoveredSession(session).checkpoint as CaptureManifest | null);
    if (!manifest) return data;
    // The edits hold the first frame style already, and a Save may have replaced the picture since the window opened.
    const { initialFrameStyle: _style, displayDimensions: _area, ...unchanged } = data;
    return { ...unchanged, ...(await probePng(data.pngPath)), manifest, isRecovered: true };
  });
}
