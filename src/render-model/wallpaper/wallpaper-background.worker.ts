/*
 * Renders wallpaper backgrounds in a worker, away from the page's main thread. For a `render`
 * message, it decodes the picture if there is one, draws the background, applies the effects to it
 * and replies with a bitmap or an error text. Requests aren't queued, so one can overtake another
 * that is still decoding, and the caller has to match replies by `key`.
 */
import type { BackgroundSettings } from '#contracts/project/background-settings';
import { createLastFileDecoder, type PictureFile } from '../base/picture-files';
import { drawWallpaperBackground } from './wallpaper-background';
import { applyWallpaperEffects } from './wallpaper-effects';

export interface RenderRequest {
  type: 'render';
  key: string;
  width: number;
  height: number;
  background: BackgroundSettings;
  wallpaper: PictureFile | null;
}

export type RenderReply =
  { type: 'rendered'; key: string; bitmap: ImageBitmap } | { type: 'error'; key: string; message: string };

const decode = createLastFileDecoder();

const render = async ({ width, height, background, wallpaper: file }: RenderRequest): Promise<ImageBitmap> => {
  const wallpaper = file && (await decode(file));
  const canvas = new OffscreenCanvas(width, height);
  const context = canvas.getContext('2d', { alpha: false });
  if (!context) throw new Error('Wallpaper effects canvas is unavailable.');
  // The effects work on what is already on the canvas, so the background must be drawn first.
  drawWallpaperBackground(context, background, canvas, wallpaper);
  applyWallpaperEffects(context, width, height, background.effects);
  return canvas.transferToImageBitmap();
};

const answer = async (request: RenderRequest): Promise<void> => {
  const { key } = request;
  try {
    const bitmap = await render(request);
    // Transferring moves the bitmap without copying its pixels; it can't be used here afterwards.
    postMessage({ type: 'rendered', key, bitmap } satisfies RenderReply, { transfer: [bitmap] });
  } catch (error) {
    const message = (error instanceof Error && error.message) || 'Wallpaper effects could not be rendered.';
    postMessage({ type: 'error', key, message } satisfies RenderReply);
  }
};

addEventListener('message', ({ data }: MessageEvent<RenderRequest>) => {
  if (data.type === 'render') void answer(data);
});
