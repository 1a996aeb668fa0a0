import type { BackgroundSettings } from '#contracts/project/background-settings';
import type { FrameSettings, ProjectSettings } from '#contracts/project/project-settings';
import { WALLPAPER_RESTORE_DEFAULTS } from '../background/background-sources';

/** Without changes, a frame whose background nobody has chosen yet. */
export const sampleSettings = (
  background: Partial<BackgroundSettings> = {},
  video: Partial<FrameSettings> = {},
): ProjectSettings => ({
  background: { ...WALLPAPER_RESTORE_DEFAULTS.background, ...background },
  video: {
    aspectRatio: 'fit',
    customCanvasWidth: 1920,
    customCanvasHeight: 1080,
    padding: 80,
    borderRadius: 16,
    videoScale: 100,
    horizontalAlignment: 'center',
    verticalAlignment: 'middle',
    stroke: { enabled: false, width: 2, color: '#FFFFFF' },
    shadow: { enabled: false },
    exportFps: 30,
    ...video,
  },
});
