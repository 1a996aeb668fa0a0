import type { BackgroundSettings } from '#contracts/project/background-settings';
import { drawWallpaperBackground } from './wallpaper-background';
import { applyWallpaperEffects } from './wallpaper-effects';

export interface RenderRequest {
  type: 'render';
  key: string;
  width: number;
  height: number;
  background: BackgroundSettings;
  /** The worker closes it. */
  wallpaper: ImageBitmap | null;
}

export type RenderReply =
  { type: 'rendered'; key: string; bitmap: ImageBitmap } | { type: 'error'; key: string; message: string };

const render = ({ width, height, background, wallpaper }: RenderRequest): ImageBitmap => {
  const canvas = new OffscreenCanvas(width, height);
  const context = canvas.getContext('2d', { alpha: false });
  if (!context) throw new Error('Wallpaper effects canvas is unavailable.');
  drawWallpaperBackground(context, background, width, height, wallpaper);
  applyWallpaperEffects(context, width, height, background.effects);
  return canvas.transferToImageBitmap();
};

const answer = (request: RenderRequest): void => {
  const { key, wallpaper } = request;
  try {
    const bitmap = render(request);
    postMessage({ type: 'rendered', key, bitmap } satisfies RenderReply, { transfer: [bitmap] });
  } catch (error) {
    const message = (error instanceof Error && error.message) || 'Wallpaper effects could not be rendered.';
    postMessage({ type: 'error', key, message } satisfies RenderReply);
  } finally {
    wallpaper?.close();
  }
};

addEventListener('message', ({ data }: MessageEvent<RenderRequest>) => {
  if (data.type === 'render') answer(data);
});
