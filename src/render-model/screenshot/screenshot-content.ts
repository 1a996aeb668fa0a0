/*
 * Separates a screenshot's content from blocks at its edges, such as bars, by comparing each pixel
 * with the background model. Differing pixels are marked in a mask, and a flood fill joins them
 * into components. Text regions, a line of small marks and multicoloured blocks away from the
 * edges then serve as evidence of real content, against which the solid blocks at the edges are
 * judged. Each component ends up in exactly one of the two resulting lists.
 */
import type { OcrTextRegion } from '#contracts/capture/screenshot';
import { containsBounds, getBoundsHeight, getBoundsWidth, type PixelBounds, uniteBounds } from '../base/pixel-bounds';
import type { BackgroundModel } from './screenshot-background';
import type { ScreenshotPixels } from './screenshot-pixels';

/** A group of connected pixels that differ from the background. */
interface Component {
  bounds: PixelBounds;
  pixelCount: number;
  /** True if the group of pixels has more than one colour. */
  isVaried: boolean;
}

const SHORTEST_BLOCK_SIDE = 16;
const FEWEST_MARKS = 3;
const LEAST_BAR_GAP = 16;

/** Returns the text regions in pixels. A region that ends exactly at a pixel's edge doesn't include that pixel. */
export const getTextBounds = (pixels: ScreenshotPixels, regions: readonly OcrTextRegion[]): PixelBounds[] => {
  // Absorbs floating-point errors at pixel edges. In a picture ten pixels wide, a region from 0.1
  // with a width of 0.2 ends at 3.0000000000000004, which would round up and include pixel 3; with
  // the tolerance, the last pixel is 2.
  const tolerance = 1e-7;
  const start = (fraction: number, size: number) => Math.max(0, Math.floor(fraction * size + tolerance));
  const end = (fraction: number, size: number) => Math.min(size - 1, Math.ceil(fraction * size - tolerance) - 1);
  return regions
    .filter(
      ({ text, bounds: { x, y, width, height } }) =>
        text.trim() !== '' && [x, y, width, height].every(Number.isFinite) && width > 0 && height > 0,
    )
    .map(({ bounds: { x, y, width, height } }) => ({
      left: start(x, pixels.width),
      top: start(y, pixels.height),
      right: end(x + width, pixels.width),
      bottom: end(y + height, pixels.height),
    }))
    .filter(({ left, top, right, bottom }) => left <= right && top <= bottom);
};

/**
 * States of a mask pixel: 0 is background or outside the model's bounds, `CONTENT` is waiting for
 * a component, and `TAKEN` already belongs to one.
 */
const CONTENT = 1;
const TAKEN = 2;

const markContent = (pixels: ScreenshotPixels, { colorAt, bounds }: BackgroundModel): Uint8Array => {
  const mask = new Uint8Array(pixels.width * pixels.height);
  for (let y = bounds.top; y <= bounds.bottom; y++) {
    for (let x = bounds.left; x <= bounds.right; x++) {
      if (!pixels.matches(x, y, colorAt(x, y))) mask[y * pixels.width + x] = CONTENT;
    }
  }
  return mask;
};

const findComponents = (pixels: ScreenshotPixels, background: BackgroundModel): Component[] => {
  const { width, height } = pixels;
  const mask = markContent(pixels, background);
  // Shared by all fills. Pixels are marked as taken when they are queued, not when they are
  // visited, so none is queued twice and one slot per pixel is enough.
  const queue = new Int32Array(width * height);

  const collect = (start: number): Component => {
    const color = pixels.colorAt(start % width, Math.floor(start / width));
    const bounds = { left: width, top: height, right: -1, bottom: -1 };
    let isVaried = false;
    let pixelCount = 1;
    queue[0] = start;
    mask[start] = TAKEN;
    // `pixelCount` is also the end of the queue, so the loop runs until no new neighbours turn up.
    // Diagonal neighbours count as connected.
    for (let next = 0; next < pixelCount; next++) {
      const x = queue[next]! % width;
      const y = Math.floor(queue[next]! / width);
      bounds.left = Math.min(bounds.left, x);
      bounds.top = Math.min(bounds.top, y);
      bounds.right = Math.max(bounds.right, x);
      bounds.bottom = Math.max(bounds.bottom, y);
      // Compares with the first pixel found, not with the neighbour, so a slow colour change
      // within the group also counts as varied.
      isVaried ||= !pixels.matches(x, y, color);
      for (let nearY = Math.max(0, y - 1); nearY <= Math.min(height - 1, y + 1); nearY++) {
        for (let nearX = Math.max(0, x - 1); nearX <= Math.min(width - 1, x + 1); nearX++) {
          const near = nearY * width + nearX;
          if (mask[near] !== CONTENT) continue;
          mask[near] = TAKEN;
          queue[pixelCount++] = near;
        }
      }
    }
    return { bounds, pixelCount, isVaried };
  };

  const components: Component[] = [];
  for (let index = 0; index < mask.length; index++) if (mask[index] === CONTENT) components.push(collect(index));
  return components;
};

const shortSideOf = (bounds: PixelBounds): number => Math.min(getBoundsWidth(bounds), getBoundsHeight(bounds));
const longSideOf = (bounds: PixelBounds): number => Math.max(getBoundsWidth(bounds), getBoundsHeight(bounds));

/**
 * The tenth that may be missing leaves room for rounded corners or small holes: a block of 20 by
 * 20 needs 360 pixels.
 */
const isSolidBlock = ({ bounds, pixelCount }: Component): boolean =>
  shortSideOf(bounds) >= SHORTEST_BLOCK_SIDE && pixelCount >= 0.9 * getBoundsWidth(bounds) * getBoundsHeight(bounds);

const countTouchedEdges = ({ width, height }: ScreenshotPixels, { left, top, right, bottom }: PixelBounds): number =>
  [left === 0, top === 0, right === width - 1, bottom === height - 1].filter(Boolean).length;

/** Finds a row or column of small marks, such as text or icons. */
const findMarkLine = (pixels: ScreenshotPixels, interior: readonly Component[]): PixelBounds | null => {
  const longest = 0.15 * Math.min(pixels.width, pixels.height);
  const marks = interior
    .map(({ bounds }) => bounds)
    .filter((bounds) => shortSideOf(bounds) >= 2 && longSideOf(bounds) <= longest);
  // All marks are united into one box, so a single stray mark far from the others can spoil the
  // line. Three icons of 20 pixels that span 140 by 24 pass, because 140 is at least 72 and 24 is
  // at most 40.
  const line = uniteBounds(marks);
  if (!line || marks.length < FEWEST_MARKS) return null;
  const largestMark = Math.max(...marks.map(longSideOf));
  return longSideOf(line) >= 3 * shortSideOf(line) && shortSideOf(line) <= 2 * largestMark ? line : null;
};

/**
 * Whether the bounds look like a title bar or a dock: long and thin, at one edge, and at a distance from the content.
 */
const isEdgeBar = (pixels: ScreenshotPixels, bar: PixelBounds, realContent: readonly PixelBounds[]): boolean => {
  const [width, height] = [getBoundsWidth(bar), getBoundsHeight(bar)];
  // One distant piece of content is enough, even if another is close; without real content,
  // nothing is a bar. A bar in rows 0 to 29 is 30 thick and needs a gap of 60, so content that
  // starts in row 90 just qualifies.
  const isFarFrom = (thickness: number, getGap: (content: PixelBounds) => number) =>
    realContent.some((content) => getGap(content) >= Math.max(LEAST_BAR_GAP, 2 * thickness));
  if (width >= 0.4 * pixels.width && height <= 0.12 * pixels.height && width >= 4 * height) {
    if (bar.top === 0 && isFarFrom(height, ({ top }) => top - bar.bottom - 1)) return true;
    if (bar.bottom === pixels.height - 1 && isFarFrom(height, ({ bottom }) => bar.top - bottom - 1)) return true;
  }
  if (height >= 0.4 * pixels.height && width <= 0.12 * pixels.width && height >= 4 * width) {
    if (bar.left === 0 && isFarFrom(width, ({ left }) => left - bar.right - 1)) return true;
    if (bar.right === pixels.width - 1 && isFarFrom(width, ({ right }) => bar.left - right - 1)) return true;
  }
  return false;
};

interface ScreenshotContent {
  /** Content on the background, without its text regions. */
  content: PixelBounds[];
  /** Solid blocks at the edges that don't belong to the background. */
  edges: PixelBounds[];
}

export const findScreenshotContent = (
  pixels: ScreenshotPixels,
  background: BackgroundModel,
  textBounds: readonly PixelBounds[],
): ScreenshotContent => {
  const components = findComponents(pixels, background);
  const isInterior = (bounds: PixelBounds) => countTouchedEdges(pixels, bounds) === 0;
  const interior = components.filter(({ bounds }) => isInterior(bounds));
  const variedBlocks = interior.filter((component) => component.isVaried && isSolidBlock(component));
  const markLine = findMarkLine(pixels, interior);
  // Text that touches an edge is left out, since it may belong to a bar and must not vouch for it.
  const anchors = [...textBounds.filter(isInterior), ...(markLine ? [markLine] : [])];
  const realContent = [...anchors, ...variedBlocks.map(({ bounds }) => bounds)];

  const isIgnored = (component: Component): boolean => {
    const { bounds } = component;
    if (!isSolidBlock(component)) return false;
    // With a multicoloured block as the likely subject, a solid block at two or more edges is
    // treated as surroundings, even if it contains text.
    if (variedBlocks.length > 0 && countTouchedEdges(pixels, bounds) >= 2) return true;
    // A block around interior text or the mark line is kept as content, whatever its shape.
    return !anchors.some((anchor) => containsBounds(bounds, anchor)) && isEdgeBar(pixels, bounds, realContent);
  };
  const edges = new Set(components.filter(isIgnored));
  return {
    content: components.filter((component) => !edges.has(component)).map(({ bounds }) => bounds),
    edges: [...edges].map(({ bounds }) => bounds),
  };
};
