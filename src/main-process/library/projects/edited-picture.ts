import * as v from 'valibot';
import type { Rectangle, Size } from '#contracts/base/geometry';
import type { EditorKind } from '#contracts/editing/editor-launch';
import type { ProjectSettings } from '#contracts/project/project-settings';
import { clamp } from '#render-model/base/numbers';
import { hasArea } from '#render-model/base/rounded-rectangle';
import { computeExportVideoLayout } from '#render-model/compose/video-layout';
import { getCanvasReferenceDimensions, resolvePixelCropRect } from '#render-model/frame/canvas-crop';
import { layoutMosaic } from '#render-model/overlays/blur-overlay-render';
import { layoutCaptureFrame } from '#render-model/screenshot/capture-frame-layout';
import { loadSharp } from '../../load-sharp';

const LONGEST_SIDE_PX = 640;
/** Minimum size of mosaic cells. In a small picture, smaller cells would reveal what they hide. */
const SMALLEST_CELL_PX = 12;
/** Maximum number of blurs. Each needs its own picture in memory, half a gigabyte for a thousand. */
const MAX_BLURS = 200;

const box = { x: v.number(), y: v.number(), width: v.number(), height: v.number() };
/** An optional number. Invalid values become NaN, which stands for the default. */
const optionalNumber = v.exactOptional(v.fallback(v.number(), Number.NaN));
const storedEdits = v.object({
  cropRegion: v.nullish(v.object(box)),
  canvasCropRegion: v.nullish(v.object(box)),
  blurOverlays: v.nullish(v.array(v.object({ ...box, pixelSize: optionalNumber, renderScale: optionalNumber })), []),
  settings: v.optional(v.unknown()),
});

/**
 * Edits that hide parts of a project's picture. Blurs are in fractions of the cropped video or of the framed
 * screenshot.
 */
type HidingEdits = v.InferOutput<typeof storedEdits>;

/**
 * Reads the edits that hide parts of a project's picture. Returns null if nothing is hidden. Throws if something may be
 * hidden but can't be read.
 */
export function readHidingEdits(stored: unknown): HidingEdits | null {
  const edits = v.parse(storedEdits, stored);
  return edits.cropRegion || edits.canvasCropRegion || edits.blurOverlays.length > 0 ? edits : null;
}

/**
 * Whether a picture can be drawn. A project with too many blurs gets none, because drawing them would block the
 * application.
 */
export const canDrawEdits = ({ blurOverlays }: HidingEdits): boolean => blurOverlays.length <= MAX_BLURS;

/**
 * Creates a function that converts a box from fractions of the framed canvas to fractions of the visible part of the
 * picture.
 */
function createCanvasMap(kind: EditorKind, settings: ProjectSettings, visible: Size) {
  const frame = kind === 'capture' ? layoutCaptureFrame(settings, visible) : layoutVideoFrame(settings, visible);
  const { width, height, imageRect } = frame;
  return <Box extends Rectangle>(onCanvas: Box): Box => ({
    ...onCanvas,
    x: (onCanvas.x * width - imageRect.x) / imageRect.width,
    y: (onCanvas.y * height - imageRect.y) / imageRect.height,
    width: (onCanvas.width * width) / imageRect.width,
    height: (onCanvas.height * height) / imageRect.height,
  });
}

function layoutVideoFrame({ video }: ProjectSettings, visible: Size) {
  const canvas = getCanvasReferenceDimensions(video, visible);
  const imageRect = computeExportVideoLayout(visible, canvas, video, video.padding);
  if (!imageRect) throw new Error('The padding leaves no room for the video.');
  return { ...canvas, imageRect };
}

function findPixelsUnder({ x, y, width, height }: Rectangle, picture: Size): Rectangle {
  const left = clamp(Math.floor(x * picture.width), 0, picture.width);
  const top = clamp(Math.floor(y * picture.height), 0, picture.height);
  return {
    x: left,
    y: top,
    width: clamp(Math.ceil((x + width) * picture.width), 0, picture.width) - left,
    height: clamp(Math.ceil((y + height) * picture.height), 0, picture.height) - top,
  };
}

/**
 * Draws a small JPEG of a project's picture without its hidden parts. All blurs of a recording are applied, because its
 * picture may show any time.
 */
export async function drawEditedPicture(picturePath: string, kind: EditorKind, edits: HidingEdits): Promise<Buffer> {
  const sharp = await loadSharp();
  const { width, height } = await sharp(picturePath).metadata();
  const visible = resolvePixelCropRect(edits.cropRegion, width, height) ?? { x: 0, y: 0, width, height };
  const { data, info } = await sharp(picturePath)
    .extract({ left: visible.x, top: visible.y, width: visible.width, height: visible.height })
    .resize({ width: LONGEST_SIDE_PX, height: LONGEST_SIDE_PX, fit: 'inside', withoutEnlargement: true })
    .png()
    .toBuffer({ resolveWithObject: true });

  const fromCanvas =
    kind === 'capture' || edits.canvasCropRegion
      ? createCanvasMap(kind, edits.settings as ProjectSettings, visible)
      : null;
  // Converts a screenshot's blurs from fractions of the framed canvas to fractions of the picture.
  const blurs = kind === 'capture' && fromCanvas ? edits.blurOverlays.map(fromCanvas) : edits.blurOverlays;
  const mosaics: { input: Buffer; left: number; top: number }[] = [];
  for (const blur of blurs) {
    const area = findPixelsUnder(blur, info);
    if (!hasArea(area)) continue;
    const mosaic = layoutMosaic(blur, area, kind === 'capture');
    const columns = Math.min(mosaic.columns, Math.ceil(area.width / SMALLEST_CELL_PX));
    const rows = Math.min(mosaic.rows, Math.ceil(area.height / SMALLEST_CELL_PX));
    const part = { left: area.x, top: area.y, width: area.width, height: area.height };
    const cells = await sharp(data).extract(part).resize(columns, rows, { fit: 'fill' }).png().toBuffer();
    const enlarged = sharp(cells).resize(area.width, area.height, { fit: 'fill', kernel: 'nearest' });
    mosaics.push({ input: await enlarged.png().toBuffer(), left: area.x, top: area.y });
  }
  const hidden = sharp(data).composite(mosaics);
  if (!edits.canvasCropRegion || !fromCanvas) return hidden.jpeg().toBuffer();
  const { x: left, y: top, ...size } = findPixelsUnder(fromCanvas(edits.canvasCropRegion), info);
  return sharp(await hidden.png().toBuffer())
    .extract({ left, top, ...size })
    .jpeg()
    .toBuffer();
}
