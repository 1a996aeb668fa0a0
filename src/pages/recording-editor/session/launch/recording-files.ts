import type { RecordingLaunchData } from '#contracts/editing/editor-launch';
import { probeMedia, probeVideoForPreview, toPlaybackUrl } from '../media/media-probes';
import { readJsonFile } from '../media/side-files';

export type RecordingFiles = Awaited<ReturnType<typeof readRecordingFiles>>;

/** Reads a cursor track or freehand strokes. Returns null on failure, because the editor can do without them. */
const readSideFile = (filePath: string | null) =>
  filePath ? readJsonFile(filePath, filePath).catch(() => null) : null;

async function loadCamera(filePath: string | null) {
  if (!filePath) return null;
  const url = await toPlaybackUrl(filePath);
  const { duration } = await probeMedia(url);
  return duration > 0 ? { url, filePath, duration } : null;
}

/** Reads all files of a new recording. Metadata of the videos is cached by `probeMedia`. */
export async function readRecordingFiles(launch: RecordingLaunchData) {
  const paths = launch.videoFilePaths?.length ? launch.videoFilePaths : [launch.videoFilePath];
  const urls = await Promise.all(paths.map(toPlaybackUrl));
  const [cursorData, annotationData, camera] = await Promise.all([
    readSideFile(launch.cursorDataPath),
    readSideFile(launch.annotationDataPath),
    loadCamera(launch.cameraFilePath),
    probeVideoForPreview(urls[0]!),
    ...urls.map(probeMedia),
  ]);
  return { paths, urls, cursorData, annotationData, camera };
}
