import type { Size } from '#contracts/base/geometry';
import type { GradientStop } from '#contracts/project/background-settings';
import type { FillerBlock } from '#contracts/project/filler-block';
import type { DrawingContext } from '../base/canvas';
import { normalizeHexColor } from '../base/colors';
import { clamp, isFiniteNumber } from '../base/numbers';

const DEFAULT_GRADIENT_ANGLE = 135;

const orderOf = ({ sequenceOrder }: FillerBlock): number => (isFiniteNumber(sequenceOrder) ? sequenceOrder : 0);

/** Compares title cards between the same two segments, to sort them. */
export const compareFillersWithinSequence = (a: FillerBlock, b: FillerBlock): number =>
  orderOf(a) - orderOf(b) || a.id.localeCompare(b.id);

/** Returns the `sequenceOrder` for a new title card that plays after all others between the same two segments. */
export const getNextFillerSequenceOrder = (fillers: readonly FillerBlock[], sequenceIndex: number): number =>
  fillers.reduce(
    (next, filler) => (filler.sequenceIndex === sequenceIndex ? Math.max(next, orderOf(filler) + 1) : next),
    0,
  );

/** Returns the stops of a card's gradient, or an empty list for a solid colour. */
export const getFillerGradientStops = (filler: FillerBlock): GradientStop[] => {
  const baseColor = normalizeHexColor(filler.backgroundColor);
  const stops = filler.backgroundGradientStops ?? [];
  if (stops.length >= 2) {
    return stops
      .map(({ color, position }) => ({
        color: normalizeHexColor(color, baseColor),
        position: clamp(position, 0, 100),
      }))
      .sort((a, b) => a.position - b.position);
  }
  if (!filler.backgroundSecondaryColor) return [];
  return [
    { color: baseColor, position: 0 },
    { color: normalizeHexColor(filler.backgroundSecondaryColor, baseColor), position: 100 },
  ];
};

const gradientAngleOf = ({ backgroundGradientAngle }: FillerBlock): number =>
  isFiniteNumber(backgroundGradientAngle) ? backgroundGradientAngle : DEFAULT_GRADIENT_ANGLE;

/** Returns the card's gradient in CSS, where an angle of 0 points upwards instead of to the right. */
export const buildFillerGradientCss = (filler: FillerBlock): string | undefined => {
  const stops = getFillerGradientStops(filler);
  if (stops.length < 2) return undefined;
  const angle = (gradientAngleOf(filler) + 90 + 360) % 360;
  return `linear-gradient(${angle}deg, ${stops.map(({ color, position }) => `${color} ${position}%`).join(', ')})`;
};

/** Fills a card's background with its colour or gradient. The caller draws an uploaded picture. */
export const drawFillerBackground = (
  context: DrawingContext,
  filler: FillerBlock | null | undefined,
  { width, height }: Size,
  fallbackFill: string | CanvasGradient | CanvasPattern,
): void => {
  if (!(width > 0 && height > 0)) return;
  const stops = filler ? getFillerGradientStops(filler) : [];
  context.save();
  if (!filler || stops.length < 2) {
    context.fillStyle = fallbackFill;
  } else {
    const angle = (gradientAngleOf(filler) * Math.PI) / 180;
    const reach = Math.hypot(width, height) / 2;
    const [x, y] = [Math.cos(angle) * reach, Math.sin(angle) * reach];
    const gradient = context.createLinearGradient(width / 2 - x, height / 2 - y, width / 2 + x, height / 2 + y);
    for (const { color, position } of stops) gradient.addColorStop(position / 100, color);
    context.fillStyle = gradient;
  }
  context.fillRect(0, 0, width, height);
  context.restore();
};
