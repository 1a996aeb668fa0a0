import type { Size } from '#contracts/base/geometry';
import type { BackgroundSettings } from '#contracts/project/background-settings';
import type { DrawingContext } from '../base/canvas';
import { clamp } from '../base/numbers';
import { hasArea } from '../base/rounded-rectangle';
import { getPictureSize } from '../overlays/image-crop';
import { drawWallpaperCover } from './wallpaper-cover';
import { isDesktopWallpaperBackground } from './wallpapers';

/** Replaces invalid colours of a damaged document, for which canvases throw an error in gradients. */
const DEFAULT_COLOR = '#222222';

const addColorStop = (gradient: CanvasGradient, share: number, color: string): void => {
  const offset = 0.25 + clamp(share, 0, 1) * 0.5;
  try {
    gradient.addColorStop(offset, color);
  } catch {
    gradient.addColorStop(offset, DEFAULT_COLOR);
  }
};

/**
 * Creates a background's gradient. At 45 degrees, it follows the canvas's diagonal. The gradient is twice as long as
 * the canvas, and its stops are in the middle half.
 */
const createBackgroundGradient = (
  context: DrawingContext,
  { color, secondaryColor, gradientAngle, gradientStops }: BackgroundSettings,
  { width, height }: Size,
): CanvasGradient => {
  const angle = ((Number.isFinite(gradientAngle) ? gradientAngle : 0) * Math.PI) / 180;
  const [x, y] = [Math.cos(angle) * width, Math.sin(angle) * height];
  const gradient = context.createLinearGradient(width / 2 - x, height / 2 - y, width / 2 + x, height / 2 + y);
  if (gradientStops && gradientStops.length >= 2) {
    for (const stop of gradientStops) addColorStop(gradient, stop.position / 100, stop.color);
  } else {
    addColorStop(gradient, 0, color);
    addColorStop(gradient, 1, secondaryColor);
  }
  return gradient;
};

/** Draws the background of a video or screenshot: its picture, or else its colour or gradient. */
export const drawWallpaperBackground = (
  context: DrawingContext,
  background: BackgroundSettings,
  canvas: Size,
  picture?: CanvasImageSource | null,
): void => {
  if (!hasArea(canvas)) return;
  const size = picture && getPictureSize(picture);
  if (picture && size) {
    const isUserPicture = background.wallpaperUploadUrl && !isDesktopWallpaperBackground(background);
    const transform = isUserPicture ? background.wallpaperTransform : null;
    drawWallpaperCover(context, { picture, size }, canvas, transform);
    return;
  }
  context.save();
  context.fillStyle = DEFAULT_COLOR;
  context.fillStyle =
    background.type === 'gradient' ? createBackgroundGradient(context, background, canvas) : background.color;
  context.fillRect(0, 0, canvas.width, canvas.height);
  context.restore();
};
