import type { BackgroundSettings } from '#contracts/project/background-settings';
import type { FrameSettings, ProjectSettings } from '#contracts/project/project-settings';
import { WALLPAPER_RESTORE_DEFAULTS } from '../background/background-sources';

/** Returns sample settings. By default, they have the placeholder background. */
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
