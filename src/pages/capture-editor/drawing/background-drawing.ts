import type { Size } from '#contracts/base/geometry';
import type { BackgroundSettings, GradientStop } from '#contracts/project/background-settings';
import type { DrawingContext } from '#render-model/base/canvas';
import { normalizeHexColor } from '#render-model/base/colors';
import { clamp } from '#render-model/base/numbers';
import { drawWallpaperBackground } from '#render-model/wallpaper/wallpaper-background';
import { DEFAULT_CAPTURE_SETTINGS } from '../document/capture-defaults';

const readColor = (color: string) => normalizeHexColor(color, DEFAULT_CAPTURE_SETTINGS.background.color);

function resolveGradientStops({ gradientStops, color, secondaryColor }: BackgroundSettings): GradientStop[] {
  const twoColors = [
    { color, position: 0 },
    { color: secondaryColor, position: 100 },
  ];
  return (gradientStops && gradientStops.length >= 2 ? gradientStops : twoColors)
    .map((stop) => ({ color: readColor(stop.color), position: clamp(stop.position, 0, 100) }))
    .sort((a, b) => a.position - b.position);
}

/** Returns the background's colour or gradient in CSS. Angles in CSS start at the top instead of at the right. */
export function resolveBackgroundFillStyle(background: BackgroundSettings): string {
  if (background.type !== 'gradient') return readColor(background.color);
  const stops = resolveGradientStops(background).map(({ color, position }) => `${color} ${position}%`);
  return `linear-gradient(${background.gradientAngle + 90}deg, ${stops.join(', ')})`;
}

/** Creates a gradient whose first and last stops lie in the corners of the canvas. */
function createGradient(context: DrawingContext, background: BackgroundSettings, { width, height }: Size) {
  const angle = (background.gradientAngle * Math.PI) / 180;
  const reach = (Math.abs(width * Math.cos(angle)) + Math.abs(height * Math.sin(angle))) / 2;
  const [x, y] = [Math.cos(angle) * reach, Math.sin(angle) * reach];
  const gradient = context.createLinearGradient(width / 2 - x, height / 2 - y, width / 2 + x, height / 2 + y);
  for (const { color, position } of resolveGradientStops(background)) gradient.addColorStop(position / 100, color);
  return gradient;
}

/** Draws the background without its effects: the wallpaper, or else the colour or gradient. */
export function paintCaptureBackground(
  context: DrawingContext,
  background: BackgroundSettings,
  size: Size,
  wallpaper: ImageBitmap | null,
): void {
  context.save();
  // The colour is always drawn, because it shows through transparent parts of a wallpaper.
  context.fillStyle =
    background.type === 'gradient' ? createGradient(context, background, size) : readColor(background.color);
  context.fillRect(0, 0, size.width, size.height);
  context.restore();
  if (wallpaper) drawWallpaperBackground(context, background, size, wallpaper);
}
