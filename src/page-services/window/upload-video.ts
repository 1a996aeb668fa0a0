import { getPageBridge, hasPageBridge } from '../page-bridge';

/** Extensions of videos that Chromium can play. */
export const VIDEO_EXTENSIONS = ['mp4', 'm4v', 'mov', 'webm', 'mkv'];

/** Opens a video of the person's own in a recording editor of its own. */
export async function openVideoFile(filePath: string): Promise<void> {
  const recording = {
    videoPath: filePath,
    isImported: true,
    cursorData: null,
    hasMicAudio: false,
    cameraFilePath: null,
    recordingResolution: null,
  };
  await getPageBridge().openEditorWindow(JSON.stringify(recording));
}

/** Lets the person choose a video to open. */
export async function uploadVideo(): Promise<void> {
  if (!hasPageBridge()) return;
  const { canceled, filePath } = await getPageBridge().showOpenDialog({
    filters: [{ name: 'Videos', extensions: VIDEO_EXTENSIONS }],
  });
  if (!canceled && filePath) await openVideoFile(filePath);
}
