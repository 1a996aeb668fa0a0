/*
 * Paints a mouse cursor from canvas paths and chooses its shape by the CSS cursor name. The
 * exported function sets the common white fill, black stroke and line width, runs one glyph and
 * then restores the context, so a glyph may change colors, widths and fonts without undoing it.
 * The trace helpers begin a new path but paint nothing; the glyph fills or strokes that path
 * before it traces the next one. Parts are painted in the order of the calls, so later ones cover
 * earlier ones.
 */
import type { DrawingContext } from '../base/canvas';

/** Draws a cursor around its hotspot. The context's fill is white and its stroke black. */
type Glyph = (context: DrawingContext, size: number) => void;
type Pair = readonly [x: number, y: number];

const tracePolygon = (context: DrawingContext, size: number, points: readonly Pair[]): void => {
  context.beginPath();
  // On an empty path, the first lineTo acts as a moveTo, so the polygon needs no separate start.
  for (const [x, y] of points) context.lineTo(x * size, y * size);
  // Adds the edge back to the first point. A fill would close the shape by itself, but a stroke
  // would leave a gap.
  context.closePath();
};

const traceLines = (context: DrawingContext, size: number, lines: readonly (readonly [Pair, Pair])[]): void => {
  context.beginPath();
  for (const [from, to] of lines) {
    // Each line is a subpath of its own, so a single stroke paints them all without joining them.
    context.moveTo(from[0] * size, from[1] * size);
    context.lineTo(to[0] * size, to[1] * size);
  }
};

const traceDisc = (context: DrawingContext, x: number, y: number, radius: number): void => {
  context.beginPath();
  context.arc(x, y, radius, 0, 2 * Math.PI);
};

const traceBar = (context: DrawingContext, x: number, y: number, w: number, h: number, radius: number): void => {
  context.beginPath();
  context.roundRect(x, y, w, h, radius);
};

const fillAndStroke = (context: DrawingContext): void => {
  context.fill();
  context.stroke();
};

/** Draws a white line with a black edge. */
const strokeTwice = (context: DrawingContext): void => {
  // Both strokes follow the same path: white of width 1 on black of width 2 leaves a black edge of
  // 0.5 on each side. The stroke style is still white afterwards.
  context.lineWidth = 2;
  context.stroke();
  context.strokeStyle = 'white';
  context.lineWidth = 1;
  context.stroke();
};

const drawArrow: Glyph = (context, size) => {
  // The tip is the first point, at the origin, so scaling doesn't move it away from the hotspot.
  tracePolygon(context, 1.2 * size, [
    [0, 0],
    [0, 1],
    [0.3, 0.75],
    [0.45, 1.1],
    [0.55, 1.05],
    [0.4, 0.7],
    [0.7, 0.7],
  ]);
  fillAndStroke(context);
};

const drawPointer: Glyph = (context, size) => {
  const unit = 0.8 * size;
  tracePolygon(context, unit, [
    [0.35, 0],
    [0.55, 0],
    [0.55, 0.6],
    [0.35, 0.6],
  ]);
  fillAndStroke(context);
  // The hand is painted second to cover the finger's lower end: the finger reaches down to 0.6
  // units, and the hand begins at 0.5.
  traceBar(context, 0, 0.5 * unit, 0.9 * unit, 0.7 * unit, 0.1 * unit);
  fillAndStroke(context);
};

const drawText: Glyph = (context, size) => {
  traceLines(context, size, [
    [
      [-0.25, -0.5],
      [0.25, -0.5],
    ],
    [
      [-0.25, 0.5],
      [0.25, 0.5],
    ],
    [
      [0, -0.5],
      [0, 0.5],
    ],
  ]);
  strokeTwice(context);
};

const drawGrab: Glyph = (context, size) => {
  const unit = 0.6 * size;
  traceDisc(context, 0, 0, 0.5 * unit);
  fillAndStroke(context);
  for (const finger of [-1, 0, 1]) {
    // The fingers are centered at -0.25, 0 and 0.25 units. Subtracting 0.08, half their width,
    // gives the left edges -0.33, -0.08 and 0.17; the same 0.08 as radius rounds the ends fully.
    traceBar(context, (finger * 0.25 - 0.08) * unit, -0.7 * unit, 0.16 * unit, 0.4 * unit, 0.08 * unit);
    fillAndStroke(context);
  }
};

const drawGrabbing: Glyph = (context, size) => {
  context.beginPath();
  context.ellipse(0, 0, 0.3 * size, 0.21 * size, 0, 0, 2 * Math.PI);
  fillAndStroke(context);
};

const drawCrosshair: Glyph = (context, size) => {
  traceLines(context, size, [
    [
      [-0.5, 0],
      [0.5, 0],
    ],
    [
      [0, -0.5],
      [0, 0.5],
    ],
  ]);
  strokeTwice(context);
  // The dot's radius doesn't grow with the size, unlike the lines. It is white because strokeTwice
  // leaves the fill style alone.
  traceDisc(context, 0, 0, 2);
  context.fill();
};

/** Creates a cursor of arrows that point away from the origin. Lengths are multiples of the size. */
const drawHeads =
  (angles: readonly number[], arrow: { reach: number; tip: number; head: number; base: number }): Glyph =>
  (context, size) => {
    context.lineWidth = 2;
    for (const angle of angles) {
      // Without saving and restoring, each rotation would add to the one before.
      context.save();
      // The y axis points down, so angles run clockwise: 0 is right, 90 is down and 270 is up.
      context.rotate((angle * Math.PI) / 180);
      traceLines(context, size, [
        [
          [0, 0],
          [arrow.reach, 0],
        ],
      ]);
      context.stroke();
      // Where the head's base crosses the shaft, such as 0.4 - 0.2 = 0.2 for a straight arrow. The
      // shaft is painted first, so the head hides the part beyond this point.
      const back = arrow.tip - arrow.head;
      tracePolygon(context, size, [
        [arrow.tip, 0],
        [back, -arrow.base / 2],
        [back, arrow.base / 2],
      ]);
      fillAndStroke(context);
      context.restore();
    }
  };

const straight = { reach: 0.4, tip: 0.4, head: 0.2, base: 0.24 };
/**
 * Here the shaft ends exactly at the head's base: 0.525 - 0.175 = 0.35.
 */
const diagonal = { reach: 0.35, tip: 0.525, head: 0.175, base: 0.175 };

const drawForbidden: Glyph = (context, size) => {
  context.strokeStyle = '#dc2626';
  context.lineWidth = 3;
  traceDisc(context, 0, 0, 0.5 * size);
  context.stroke();
  // The ends are 0.35 × √2 ≈ 0.495 sizes from the center, so the bar just meets the ring of radius
  // 0.5.
  traceLines(context, size, [
    [
      [-0.35, -0.35],
      [0.35, 0.35],
    ],
  ]);
  context.stroke();
};

const drawWait: Glyph = (context, size) => {
  traceDisc(context, 0, 0, 0.5 * size);
  fillAndStroke(context);
  context.fillStyle = '#666';
  context.beginPath();
  // Starting at the center makes the arc a wedge, from straight up clockwise by 135 degrees.
  // Without this point, closing the path would cut straight across between the arc's ends.
  context.moveTo(0, 0);
  context.arc(0, 0, 0.35 * size, -Math.PI / 2, Math.PI / 4);
  context.closePath();
  context.fill();
};

const drawMagnifier =
  (isPlus: boolean): Glyph =>
  (context, size) => {
    const unit = 0.4 * size;
    context.lineWidth = 2;
    traceDisc(context, 0, -0.2 * unit, 0.6 * unit);
    fillAndStroke(context);
    traceLines(context, unit, [
      [
        [0.4, 0.2],
        [0.8, 0.6],
      ],
    ]);
    context.stroke();
    context.lineWidth = 1.5;
    const minus: readonly [Pair, Pair] = [
      [-0.3, -0.2],
      [0.3, -0.2],
    ];
    // Crosses the minus at its middle, (0, -0.2), which is also the center of the lens.
    const upright: readonly [Pair, Pair] = [
      [0, -0.5],
      [0, 0.1],
    ];
    traceLines(context, unit, isPlus ? [minus, upright] : [minus]);
    context.stroke();
  };

const drawHelp: Glyph = (context, size) => {
  drawArrow(context, size);
  traceDisc(context, 0.6 * size, 0.6 * size, 0.25 * size);
  context.fillStyle = '#3b82f6';
  context.fill();
  context.fillStyle = 'white';
  // The letter is 1.4 times as high as the badge's radius of 0.25 sizes, which gives 14px for a
  // size of 40.
  context.font = `bold ${1.4 * 0.25 * size}px sans-serif`;
  context.textAlign = 'center';
  context.textBaseline = 'middle';
  context.fillText('?', 0.6 * size, 0.6 * size);
};

const drawSideways = drawHeads([0, 180], straight);
const drawUpright = drawHeads([90, 270], straight);
const drawFalling = drawHeads([45, 225], diagonal);
const drawRising = drawHeads([315, 135], diagonal);
const drawEveryWay = drawHeads([270, 0, 90, 180], { reach: 0.4, tip: 0.4, head: 0.16, base: 0.16 });

const glyphs: Readonly<Record<string, Glyph>> = {
  pointer: drawPointer,
  text: drawText,
  grab: drawGrab,
  grabbing: drawGrabbing,
  crosshair: drawCrosshair,
  move: drawEveryWay,
  'all-scroll': drawEveryWay,
  'not-allowed': drawForbidden,
  'no-drop': drawForbidden,
  wait: drawWait,
  progress: drawWait,
  'ew-resize': drawSideways,
  'col-resize': drawSideways,
  'e-resize': drawSideways,
  'w-resize': drawSideways,
  'ns-resize': drawUpright,
  'row-resize': drawUpright,
  'n-resize': drawUpright,
  's-resize': drawUpright,
  'nwse-resize': drawFalling,
  'nw-resize': drawFalling,
  'se-resize': drawFalling,
  'nesw-resize': drawRising,
  'ne-resize': drawRising,
  'sw-resize': drawRising,
  'zoom-in': drawMagnifier(true),
  'zoom-out': drawMagnifier(false),
  help: drawHelp,
};

/** Draws a simple black and white cursor at the origin. Its lines have the same width in every size. */
export const drawVectorCursor = (context: DrawingContext, size: number, cursorType = 'default'): void => {
  context.save();
  context.fillStyle = 'white';
  context.strokeStyle = 'black';
  context.lineWidth = 1.5;
  // Without the check for own keys, a name such as 'toString' would find an inherited function and
  // call it as a glyph. Names that aren't in the table, 'default' among them, get the arrow.
  const draw = Object.hasOwn(glyphs, cursorType) ? glyphs[cursorType] : undefined;
  (draw ?? drawArrow)(context, size);
  context.restore();
};
