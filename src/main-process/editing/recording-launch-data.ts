/** Checks which files a recording editor is asked to open, and gives its page access to them. */

import { realpath, stat } from 'node:fs/promises';
import path from 'node:path';
import type { Size } from '#contracts/base/geometry';
import { isDiskFull } from '#contracts/base/is-disk-full';
import { isJsonObject } from '#contracts/base/json';
import type { InitialFrameStyle, RecordingLaunchData } from '#contracts/editing/editor-launch';
import { isFiniteNumber } from '#render-model/base/numbers';
import { hasSoundTrack } from '../read-video';
import { getRecordingsTempDir } from '../shell/files/managed-folders';
import { assertManagedReadPath } from '../shell/files/managed-paths';
import { copyIntoManagedTempIfNeeded } from '../shell/files/readable-files';
import { assertAbsolutePath, normalizeRecordingResolution } from '../shell/ipc/argument-validators';
import { isRecordingProjectBundle, registerProjectRoots, resolveRealPath } from './project-paths';

/** Checks the padding and corner radius of the initial frame. Returns undefined if neither is valid. */
export function normalizeInitialFrameStyle(value: unknown): InitialFrameStyle | undefined {
  if (!isJsonObject(value)) return undefined;
  const style: InitialFrameStyle = {};
  for (const side of ['padding', 'borderRadius'] as const) {
    const length = value[side];
    if (typeof length === 'number' && Number.isFinite(length)) style[side] = Math.max(0, length);
  }
  return Object.keys(style).length > 0 ? style : undefined;
}

/** Checks and rounds a size. Returns undefined if it is invalid; null means "unknown" and is kept. */
export function normalizeDisplayDimensions(value: unknown): Size | null | undefined {
  if (value === null) return null;
  const { width, height } = isJsonObject(value) ? value : {};
  const isLength = (length: unknown): length is number => typeof length === 'number' && length > 0 && length < Infinity;
  return isLength(width) && isLength(height) ? { width: Math.round(width), height: Math.round(height) } : undefined;
}

type Payload = Record<string, unknown>;

/** Returns the paths of the recording's videos. The dock uses other field names than data that was already checked. */
function listVideos({ videoPaths, videoPath, videoFilePaths, videoFilePath }: Payload): unknown[] {
  const listOf = (paths: unknown, single: unknown) => (Array.isArray(paths) ? paths : single ? [single] : []);
  const recorded = listOf(videoPaths, videoPath);
  return recorded.length > 0 ? recorded : listOf(videoFilePaths, videoFilePath);
}

/** Returns the path of an optional file, or null if it is missing. */
async function findOptionalFile(value: unknown, label: string, admit = assertManagedReadPath): Promise<string | null> {
  if (!value) return null;
  try {
    return await admit(assertAbsolutePath(value, label), label);
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'ENOENT') return null;
    throw error;
  }
}

/** Whether the video has sound. The dock reports this for its own recordings; other videos must be inspected. */
async function hasSound({ hasMicAudio }: Payload, videoPath: string): Promise<boolean> {
  if (hasMicAudio) return true;
  const recordings = await realpath(getRecordingsTempDir()).catch(() => null);
  return path.dirname(videoPath) !== recordings && hasSoundTrack(videoPath);
}

/** Returns the size and time by which a file's content is recognised, or null if the file is gone. */
const readVersion = (filePath: string): Promise<string | null> =>
  stat(filePath).then(
    ({ size, mtimeMs }) => `${size}-${mtimeMs}`,
    () => null,
  );

/** Whether the user's file that an editor has copied is gone, or has been replaced by another video. */
export async function isSourceGone({ sourcePath, sourceVersion }: Payload): Promise<boolean> {
  if (typeof sourcePath !== 'string') return false;
  const version = await readVersion(sourcePath);
  // Work that an earlier version has stored names no `sourceVersion`.
  return version === null || (Boolean(sourceVersion) && version !== sourceVersion);
}

/**
 * Describes the user's own file before it is copied. If the file is gone, the editor's copy is the only one, and counts
 * as a new recording.
 */
export async function describeSource(payload: Payload, openedPath?: unknown) {
  const isGone = await isSourceGone(payload);
  const namedPath = isGone ? null : (payload.sourcePath ?? openedPath);
  // Resolves symbolic links, because an export over this file is announced with its real path.
  const sourcePath = typeof namedPath === 'string' ? await resolveRealPath(namedPath) : undefined;
  return {
    sourcePath,
    sourceVersion: (sourcePath && (await readVersion(sourcePath))) || undefined,
    isImported: (!isGone && payload.isImported === true) || undefined,
  };
}

async function normalizeRecording(payload: Payload): Promise<string | null> {
  const videos = listVideos(payload);
  if (videos.length === 0) return null;
  const { sourcePath, sourceVersion, isImported } = await describeSource(payload, videos[0]);
  const videoFilePaths = await Promise.all(
    videos.map((video, index) => copyIntoManagedTempIfNeeded(video, `videoPath[${index}]`)),
  );
  const camera = payload.cameraPath ?? payload.cameraFilePath;
  const cameraFilePath = await findOptionalFile(camera, 'cameraPath', copyIntoManagedTempIfNeeded);
  const { cameraStartOffsetSeconds: offset, cameraPauseShiftsSeconds: shifts } = payload;
  const hasOffset = cameraFilePath !== null && isFiniteNumber(offset);
  return JSON.stringify({
    videoFilePath: videoFilePaths[0]!,
    ...(sourcePath !== videoFilePaths[0] && { sourcePath, sourceVersion }),
    isImported,
    videoFilePaths: videoFilePaths.length > 1 ? videoFilePaths : undefined,
    cursorDataPath: await findOptionalFile(payload.cursorPath ?? payload.cursorDataPath, 'cursorPath'),
    annotationDataPath: await findOptionalFile(payload.annotationPath ?? payload.annotationDataPath, 'annotationPath'),
    hasMicAudio: await hasSound(payload, videoFilePaths[0]!),
    cameraFilePath,
    cameraStartOffsetSeconds: hasOffset ? offset : undefined,
    cameraPauseShiftsSeconds: hasOffset && Array.isArray(shifts) ? shifts.filter(isFiniteNumber) : undefined,
    recordingResolution: normalizeRecordingResolution(payload.recordingResolution),
    displayDimensions: normalizeDisplayDimensions(payload.displayDimensions),
    initialFrameStyle: normalizeInitialFrameStyle(payload.initialFrameStyle),
  } satisfies { [Key in keyof RecordingLaunchData]: RecordingLaunchData[Key] | undefined });
}

async function normalizeProject(value: unknown): Promise<string | null> {
  const projectDir = assertAbsolutePath(value, 'projectDir');
  if (!(await isRecordingProjectBundle(projectDir))) return null;
  await registerProjectRoots(projectDir);
  return JSON.stringify({ projectDir });
}

/**
 * Checks what a recording editor is asked to open. Returns null if nothing can be opened. Throws if the disk is full.
 */
export async function normalizePendingEditorData(text: string): Promise<string | null> {
  try {
    const payload: unknown = JSON.parse(text);
    if (!isJsonObject(payload)) throw new Error(`A recording is described by an object, not by ${text.slice(0, 100)}.`);
    return await (payload.projectDir ? normalizeProject(payload.projectDir) : normalizeRecording(payload));
  } catch (error) {
    console.error('Failed to read recording files:', error);
    if (isDiskFull(error)) throw error;
    return null;
  }
}
