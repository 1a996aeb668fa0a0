import type { Point } from '#contracts/base/geometry';

export type CursorGlyphKey =
  | 'default'
  | 'pointer'
  | 'text'
  | 'grab'
  | 'grabbing'
  | 'crosshair'
  | 'move'
  | 'n-resize'
  | 's-resize'
  | 'e-resize'
  | 'w-resize'
  | 'ns-resize'
  | 'row-resize'
  | 'ew-resize'
  | 'nesw-resize'
  | 'nwse-resize';

/** The shape of a cursor. Its path is relative to the hotspot, so that the hotspot is right in every style. */
export interface CursorShape {
  /** Position of the hotspot in the square in which the cursor is drawn. */
  hotspot: Point;
  path: string;
  /** Line width of an open path, or corner rounding of a closed one. */
  penWidth: number;
  isOpen?: true;
  /** Path of additional lines on the shape, such as those between fingers. */
  details?: string;
  /** Rotation around the hotspot in degrees. */
  rotation?: number;
  /**
   * Vector from a pointed hotspot into the shape, for each unit of its outline's width. It moves the shape so that the
   * tip of the outline lies on the hotspot.
   */
  inset?: Point;
}

/** Side length of the square in which each cursor is drawn. */
export const GLYPH_BOX = 34;

const middle: Point = { x: 16, y: 16 };
const inwards: Point = { x: 0, y: 1 };

const arrowUp = 'M0 0L5.1 5.6H1.5V11.4H-1.5V5.6H-5.1Z';
const upAndDown = 'M0 -9.4L4.4 -4.6H1.3V4.6H4.4L0 9.4L-4.4 4.6H-1.3V-4.6H-4.4Z';

/** The classic arrow with a vertical left edge. */
const arrow: CursorShape = {
  hotspot: { x: 15.5, y: 13.5 },
  path: 'M0 0V14.1L3.3 11.1L5.3 15.8L7.7 14.8L5.7 10.2L10 9.9Z',
  penWidth: 0.7,
  inset: { x: 0.383, y: 0.924 },
};

export const cursorShapes: Readonly<Record<CursorGlyphKey, CursorShape>> = {
  default: arrow,
  pointer: {
    hotspot: { x: 15.9, y: 14.2 },
    path:
      'M-1.3 1.3A1.3 1.3 0 0 1 1.3 1.3V5.6A1.2 1.2 0 0 1 3.7 5.9A1.2 1.2 0 0 1 6.1 6.5A1.1 1.1 0 0 1 8.3 7.2' +
      'V10.6C8.3 13.6 6.6 15.6 3.8 15.6H2.2C0.3 15.6 -1 14.8 -2.1 13.2L-5 9C-5.6 8.1 -5.4 7.1 -4.6 6.6' +
      'C-3.8 6.1 -2.9 6.3 -2.3 7L-1.3 8.1Z',
    penWidth: 0.5,
    details: 'M1.3 5.4V8.6M3.7 5.8V8.7M6.1 6.4V8.9',
    inset: inwards,
  },
  text: {
    hotspot: { x: 16.5, y: 15.3 },
    path: 'M-3.2 -8.2C-1.4 -8.2 0 -7.6 0 -6V6C0 7.6 -1.4 8.2 -3.2 8.2M3.2 -8.2C1.4 -8.2 0 -7.6 0 -6M0 6C0 7.6 1.4 8.2 3.2 8.2M-1.7 2.6H1.7',
    penWidth: 1.5,
    isOpen: true,
  },
  grab: {
    hotspot: { x: 15.9, y: 14.2 },
    path:
      'M-4.4 -4.9A1.25 1.25 0 0 1 -1.9 -5.2L-1.7 -7.1A1.25 1.25 0 0 1 0.8 -7.1L0.9 -5.9A1.25 1.25 0 0 1 3.4 -5.8' +
      'L3.6 -3.2A1.2 1.2 0 0 1 6 -3.1V2.6C6 6.4 4.1 8.6 0.9 8.6H0C-2 8.6 -3.3 7.8 -4.4 6.2L-7.3 1.9' +
      'C-7.9 1 -7.7 0 -6.9 -0.5C-6.1 -1 -5.3 -0.8 -4.7 -0.1L-4.4 0.3Z',
    penWidth: 0.5,
    details: 'M-1.85 -5.2L-1.6 -0.6M0.85 -6L0.95 -0.8M3.5 -3.4V-0.4',
  },
  grabbing: {
    hotspot: { x: 17, y: 17 },
    path:
      'M-4.2 -1.7A1.25 1.25 0 0 1 -1.7 -2.2A1.3 1.3 0 0 1 1 -2.4A1.25 1.25 0 0 1 3.6 -2A1.2 1.2 0 0 1 6 -1.1' +
      'V2.6C6 6.4 4.1 8.6 0.9 8.6H0C-2 8.6 -3.3 7.8 -4.3 6.2L-5.6 4C-6.2 2.9 -6.2 1.5 -5.3 0.9L-4.2 0.3Z',
    penWidth: 0.5,
    details: 'M-1.7 -2.1V0.6M1 -2.3V0.5M3.6 -1.9V0.7',
  },
  crosshair: {
    hotspot: { x: 16.5, y: 16.5 },
    path: 'M0 -8.5V8.5M-8.5 0H8.5',
    penWidth: 1.3,
    isOpen: true,
  },
  move: {
    hotspot: { x: 17, y: 17 },
    path:
      'M0 -9.8L3.6 -6H1.2V-1.2H6V-3.6L9.8 0L6 3.6V1.2H1.2V6H3.6L0 9.8L-3.6 6H-1.2V1.2H-6V3.6L-9.8 0L-6 -3.6V-1.2' +
      'H-1.2V-6H-3.6Z',
    penWidth: 0.5,
  },
  'n-resize': { hotspot: { x: 16, y: 5 }, path: arrowUp, penWidth: 0.5, inset: inwards },
  's-resize': { hotspot: { x: 16, y: 27 }, path: arrowUp, penWidth: 0.5, inset: inwards, rotation: 180 },
  'e-resize': { hotspot: { x: 27, y: 16 }, path: arrowUp, penWidth: 0.5, inset: inwards, rotation: 90 },
  'w-resize': { hotspot: { x: 5, y: 16 }, path: arrowUp, penWidth: 0.5, inset: inwards, rotation: 270 },
  'ns-resize': { hotspot: middle, path: upAndDown, penWidth: 0.5 },
  'row-resize': {
    hotspot: middle,
    path: 'M0 -9.6L3.8 -5.6H1.2V-1.3H7.6V1.3H1.2V5.6H3.8L0 9.6L-3.8 5.6H-1.2V1.3H-7.6V-1.3H-1.2V-5.6H-3.8Z',
    penWidth: 0.5,
  },
  'ew-resize': { hotspot: middle, path: upAndDown, penWidth: 0.5, rotation: 90 },
  'nesw-resize': { hotspot: middle, path: upAndDown, penWidth: 0.5, rotation: 45 },
  'nwse-resize': { hotspot: middle, path: upAndDown, penWidth: 0.5, rotation: 315 },
};

/** A rounder arrow without a tail. */
export const softArrow: CursorShape = {
  ...arrow,
  path: 'M0 0L2.9 13.2L6.1 8.3L11.6 6.4Z',
  penWidth: 2,
  inset: { x: 0.6, y: 0.8 },
};
