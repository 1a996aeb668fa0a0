export interface Point {
  x: number;
  y: number;
}

export interface Size {
  width: number;
  height: number;
}

export interface Rectangle extends Point, Size {}

/*
 * Rectangles on the desktop are measured in three coordinate spaces. The compiler refuses a rectangle of one space
 * where another is expected, and accepts plain rectangles, such as literals, for each.
 */
declare const space: unique symbol;
type RectangleIn<Space extends string> = Rectangle & { readonly [space]?: Space };

/** In points of the whole desktop, from the top-left corner of the primary display. */
export type GlobalRectangle = RectangleIn<'desktop'>;
/** In points, from the top-left corner of one display. */
export type DisplayRectangle = RectangleIn<'display'>;
/** In pixels of an overlay's page, which are smaller than points: pages are zoomed. */
export type PageRectangle = RectangleIn<'page'>;

/** Pages are laid out for this zoom: a page pixel is 0.8 display points. */
export const APP_ZOOM_FACTOR = 0.8;

/** A part of a picture or canvas, in fractions of its width and height from the top-left corner. */
export interface CropRegion extends Rectangle {}

/** What a crop cuts: the screenshot, which is the video in a recording, or the finished canvas. */
export type CropTarget = 'screenshot' | 'canvas';

export const HORIZONTAL_ALIGNMENTS = ['left', 'center', 'right'] as const;
export type HorizontalAlignment = (typeof HORIZONTAL_ALIGNMENTS)[number];
export const VERTICAL_ALIGNMENTS = ['top', 'middle', 'bottom'] as const;
export type VerticalAlignment = (typeof VERTICAL_ALIGNMENTS)[number];
