import type { Point } from '#contracts/base/geometry';
import type { CursorStyle } from '#contracts/project/cursor-settings';
import { type DrawingContext, getTransformScale } from '../base/canvas';
import { type CursorGlyphKey, type CursorShape, cursorShapes, GLYPH_BOX, softArrow } from './cursor-shapes';

/** One layer of a drawn cursor: the shape, enlarged and in one colour. */
interface PaintLayer {
  grow: number;
  color: string;
}

interface GlyphShadow {
  blur: number;
  offsetY: number;
  color: string;
}

interface GlyphStyle {
  color: string;
  /** Outer layer of a cursor. Its tip is the hotspot, and it has the shadow. */
  outline: PaintLayer;
  /** Additional layer that separates the outline from a background of the same colour. */
  rim?: PaintLayer;
  shadow?: GlyphShadow;
  shapes?: Partial<Record<CursorGlyphKey, CursorShape>>;
}

const dark = {
  color: '#0B0B0D',
  outline: { grow: 1.05, color: '#FFFFFF' },
  rim: { grow: 1.35, color: 'rgba(0, 0, 0, 0.28)' },
};

const glyphStyles: Readonly<Record<CursorStyle, GlyphStyle>> = {
  default: { ...dark, shadow: { blur: 1.2, offsetY: 0.5, color: 'rgba(0, 0, 0, 0.3)' } },
  shadow: { ...dark, shadow: { blur: 4.5, offsetY: 2.4, color: 'rgba(0, 0, 0, 0.5)' } },
  soft: {
    color: '#FFFFFF',
    outline: { grow: 0.55, color: '#7C869B' },
    shadow: { blur: 3.2, offsetY: 1.3, color: 'rgba(28, 36, 58, 0.45)' },
    shapes: { default: softArrow },
  },
  contrast: {
    color: '#FFFFFF',
    outline: { grow: 1.45, color: '#000000' },
    rim: { grow: 2, color: '#FFFFFF' },
  },
};

const listPaintLayers = ({ color, outline, rim }: GlyphStyle): PaintLayer[] => [
  ...(rim ? [rim] : []),
  outline,
  { grow: 0, color },
];

const DETAIL_WIDTH = 0.75;

/** Cursor types that are drawn like another type. */
const glyphKeys = new Map<string, CursorGlyphKey>([
  ['all-scroll', 'move'],
  ['col-resize', 'ew-resize'],
  ['ne-resize', 'nesw-resize'],
  ['sw-resize', 'nesw-resize'],
  ['nw-resize', 'nwse-resize'],
  ['se-resize', 'nwse-resize'],
]);

/** A cursor to draw: its shape in one style. */
export interface CursorGlyph {
  shape: CursorShape;
  style: GlyphStyle;
}

const isGlyphKey = (type: string): type is CursorGlyphKey => Object.hasOwn(cursorShapes, type);

/**
 * Returns the drawing of a cursor type. Types without a drawing get the arrow, and unknown styles the default style.
 */
export const getCursorGlyph = (styleId: string, cursorType = 'default'): CursorGlyph => {
  const style = Object.hasOwn(glyphStyles, styleId) ? glyphStyles[styleId as CursorStyle] : glyphStyles.default;
  const key = isGlyphKey(cursorType) ? cursorType : (glyphKeys.get(cursorType) ?? 'default');
  return { style, shape: style.shapes?.[key] ?? cursorShapes[key] };
};

/** Returns the distance of the shape from its hotspot, at which its outline starts exactly there. */
const getInset = ({ shape, style }: CursorGlyph): Point => {
  const reach = shape.penWidth / 2 + style.outline.grow;
  return { x: (shape.inset?.x ?? 0) * reach, y: (shape.inset?.y ?? 0) * reach };
};

/** Returns the width of a layer's line. Open paths get a thinner outline, which would hide them otherwise. */
const getPenWidth = ({ penWidth, isOpen }: CursorShape, { grow }: PaintLayer): number =>
  penWidth + 2 * grow * (isOpen ? 0.75 : 1);

const paths = new Map<string, Path2D>();

const getPath = (data: string): Path2D => {
  let path = paths.get(data);
  if (!path) {
    path = new Path2D(data);
    paths.set(data, path);
  }
  return path;
};

const castShadow = (context: DrawingContext, { color, blur, offsetY }: GlyphShadow): void => {
  // Scales the shadow with the transform, because canvases measure shadows in their own pixels.
  const scale = getTransformScale(context);
  context.shadowColor = color;
  context.shadowBlur = blur * scale;
  context.shadowOffsetY = offsetY * scale;
};

/** Draws a cursor with its hotspot at the origin, in the units of its vector drawing. */
export const drawCursorGlyph = (context: DrawingContext, glyph: CursorGlyph): void => {
  const { shape, style } = glyph;
  const inset = getInset(glyph);
  const path = getPath(shape.path);
  context.save();
  context.rotate(((shape.rotation ?? 0) * Math.PI) / 180);
  context.translate(inset.x, inset.y);
  context.lineJoin = 'round';
  context.lineCap = 'round';
  for (const layer of listPaintLayers(style)) {
    if (style.shadow && layer === style.outline) castShadow(context, style.shadow);
    context.strokeStyle = layer.color;
    context.lineWidth = getPenWidth(shape, layer);
    context.stroke(path);
    context.shadowColor = 'transparent';
    if (shape.isOpen) continue;
    context.fillStyle = layer.color;
    context.fill(path);
  }
  if (shape.details) {
    context.strokeStyle = style.outline.color;
    context.lineWidth = DETAIL_WIDTH;
    context.stroke(getPath(shape.details));
  }
  context.restore();
};

/** Returns the drawn cursor as an SVG picture for pages. */
export const buildCursorGlyphSvg = (glyph: CursorGlyph): string => {
  const { shape, style } = glyph;
  const inset = getInset(glyph);
  const { hotspot, rotation = 0 } = shape;
  const place = `translate(${hotspot.x} ${hotspot.y}) rotate(${rotation}) translate(${inset.x} ${inset.y})`;
  const layers = listPaintLayers(style).map(
    (layer) =>
      `<path d="${shape.path}" fill="${shape.isOpen ? 'none' : layer.color}" stroke="${layer.color}" stroke-width="${getPenWidth(shape, layer)}"/>`,
  );
  const details = shape.details
    ? `<path d="${shape.details}" fill="none" stroke="${style.outline.color}" stroke-width="${DETAIL_WIDTH}"/>`
    : '';
  const { blur = 0, offsetY = 0, color = 'none' } = style.shadow ?? {};
  const shadow = style.shadow
    ? `<filter id="shadow" x="-50%" y="-50%" width="200%" height="200%"><feDropShadow dx="0" dy="${offsetY}" stdDeviation="${blur / 2}" flood-color="${color}"/></filter>`
    : '';
  return (
    `<svg xmlns="http://www.w3.org/2000/svg" width="${GLYPH_BOX}" height="${GLYPH_BOX}" viewBox="0 0 ${GLYPH_BOX} ${GLYPH_BOX}">` +
    `${shadow}<g${shadow && ' filter="url(#shadow)"'}><g transform="${place}" stroke-linejoin="round" stroke-linecap="round">` +
    `${layers.join('')}${details}</g></g></svg>`
  );
};

/** Parses all shapes in advance, so that no frame has to. */
export const prepareCursorGlyphs = (): void => {
  for (const { path, details } of [...Object.values(cursorShapes), softArrow]) {
    getPath(path);
    if (details) getPath(details);
  }
};
