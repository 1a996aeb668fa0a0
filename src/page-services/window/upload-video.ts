import { getPageBridge, hasPageBridge } from '../page-bridge';

/** What Chromium plays. */
export const VIDEO_EXTENSIONS = ['mp4', 'm4v', 'mov', 'webm', 'mkv'];

/** Opens a video of the person's own in the recording editor. */
export async function uploadVideo(): Promise<void> {
  if (!hasPageBridge()) return;
  const bridge = getPageBridge();
  const { canceled, filePath } = await bridge.showOpenDialog({
    filters: [{ name: 'Videos', extensions: VIDEO_EXTENSIONS }],
  });
  if (canceled || !filePath) return;
  const recording = {
    videoPath: filePath,
    cursorData: null,
    hasMicAudio: false,
    cameraFilePath: null,
    recordingResolution: null,
  };
  await bridge.openEditorWindow(JSON.stringify(recording));
}
