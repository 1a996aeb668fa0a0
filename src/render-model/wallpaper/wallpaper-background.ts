import type { Size } from '#contracts/base/geometry';
import type { BackgroundSettings } from '#contracts/project/background-settings';
import type { DrawingContext } from '../base/canvas';
import { clamp } from '../base/numbers';
import { hasArea } from '../base/rounded-rectangle';
import { getPictureSize } from '../overlays/image-crop';
import { drawWallpaperCover } from './wallpaper-cover';
import { isDesktopWallpaperBackground } from './wallpapers';

/** A damaged document may hold what is no colour; a canvas would throw on it in a gradient and ignore it in a fill. */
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
 * The gradient of a background. Its line follows the canvas's own diagonal at 45 degrees and is twice as long as the
 * canvas; the stops lie in its middle half.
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

/** Fills the canvas behind a video or screenshot: with the picture when there is one, else with colour. */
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
