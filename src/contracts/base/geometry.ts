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
 * Rectangles on the desktop use three coordinate spaces. The compiler rejects a rectangle of the wrong space, but
 * accepts plain objects, such as literals, for all of them.
 */
declare const space: unique symbol;
type RectangleIn<Space extends string> = Rectangle & { readonly [space]?: Space };

/** A rectangle in points, from the top-left corner of the primary display. */
export type GlobalRectangle = RectangleIn<'desktop'>;
/** A rectangle in points, from the top-left corner of one display. */
export type DisplayRectangle = RectangleIn<'display'>;
/** A rectangle in pixels of an overlay's page. Such a pixel is smaller than a point, because pages are zoomed out. */
export type PageRectangle = RectangleIn<'page'>;

/** The zoom factor of all pages: a page pixel is 0.8 display points. */
export const APP_ZOOM_FACTOR = 0.8;

/** Part of a picture or canvas, in fractions of its width and height from the top-left corner. */
export interface CropRegion extends Rectangle {}

/** What is cropped: the screenshot (in a recording, the video), or the finished canvas. */
export type CropTarget = 'screenshot' | 'canvas';

export const HORIZONTAL_ALIGNMENTS = ['left', 'center', 'right'] as const;
export type HorizontalAlignment = (typeof HORIZONTAL_ALIGNMENTS)[number];
export const VERTICAL_ALIGNMENTS = ['top', 'middle', 'bottom'] as const;
export type VerticalAlignment = (typeof VERTICAL_ALIGNMENTS)[number];
