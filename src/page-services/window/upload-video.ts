import { getPageBridge, hasPageBridge } from '../page-bridge';

const VIDEO_FILTER = { name: 'Videos', extensions: ['mp4', 'mov', 'webm', 'avi', 'mkv'] };

/** Opens a video of the person's own in the recording editor. */
export async function uploadVideo(): Promise<void> {
  if (!hasPageBridge()) return;
  const bridge = getPageBridge();
  const { canceled, filePath } = await bridge.showOpenDialog({ filters: [VIDEO_FILTER] });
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
