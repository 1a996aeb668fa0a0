/*
 * Checks the grid of zoom centres against a Full HD canvas. The first table compares the distinct
 * columns and rows for different frames and zoom levels, and the second checks which point is
 * picked for a given centre, ties included.
 */
import { expect, test } from 'vitest';
import { findNearestGridPoint, listGridPoints } from './zoom-grid';

const FULL_HD = { width: 1920, height: 1080 };

/**
 * `zoomLevel` and `video` are taken out of the input, and what remains overrides the frame
 * defaults. A case names just what it changes.
 */
const gridOf = ({ zoomLevel = 2, video = FULL_HD, ...frame }) =>
  listGridPoints({
    canvas: FULL_HD,
    video,
    zoomLevel,
    frame: { aspectRatio: '16:9', videoScale: 100, borderRadius: 0, padding: 60, ...frame },
  });

const distinct = (positions: number[]) => [...new Set(positions.map((position) => Number(position.toFixed(4))))];

// In the custom case, for example, the video is drawn 1706.7 * 0.75 = 1280 pixels wide. Half of
// the 960 pixel view is 480, and 480 / 1280 gives the 0.375 of the second column.
test.each([
  // The video is drawn with 1706.7 by 960 pixels, and the zoomed view is half as large as the canvas.
  {
    what: 'lines up with the canvas and with the video',
    input: {},
    columns: [0.25, 0.2813, 0.5, 0.7188, 0.75],
    rows: [0.25, 0.2813, 0.5, 0.7188, 0.75],
  },
  {
    what: 'keeps rounded corners out of the view',
    input: { borderRadius: 32 },
    columns: [0.25, 0.2859, 0.5, 0.7141, 0.75],
    rows: [0.25, 0.2896, 0.5, 0.7104, 0.75],
  },
  {
    what: 'has quarters along a side that the view is wider than',
    input: { video: { width: 540, height: 1080 } },
    columns: [0, 0.25, 0.5, 0.75, 1],
    rows: [0.25, 0.2813, 0.5, 0.7188, 0.75],
  },
  {
    what: 'follows the scale of the video on a custom canvas',
    input: { aspectRatio: 'custom', videoScale: 75 },
    columns: [0.25, 0.375, 0.5, 0.625, 0.75],
    rows: [0.25, 0.375, 0.5, 0.625, 0.75],
  },
  {
    what: 'has only its inner points without padding',
    input: { padding: 0, zoomLevel: 2.5 },
    columns: [0.2, 0.5, 0.8],
    rows: [0.2, 0.5, 0.8],
  },
])('the grid $what', ({ input, columns, rows }) => {
  const points = gridOf(input);
  // Distinct positions alone wouldn't reveal a missing or doubled point, so the number of points
  // is checked too: 25 with padding, 9 without.
  expect(points).toHaveLength(columns.length * rows.length);
  expect(distinct(points.map(({ x }) => x))).toEqual(columns);
  expect(distinct(points.map(({ y }) => y))).toEqual(rows);
});

// At zoom level 1 the positions are quarters. A centre at 0.375 is equally far from columns 1 and
// 2, and the middle point wins. At 0.125 four points tie without the middle one, so list order
// decides.
test.each([
  { what: 'the closest', center: { x: 0.9, y: 0.2 }, row: 1, column: 4 },
  { what: 'the middle one of a tie', center: { x: 0.375, y: 0.5 }, row: 2, column: 2 },
  { what: 'the first of any other tie', center: { x: 0.125, y: 0.125 }, row: 0, column: 0 },
])('the nearest point is $what', ({ center, row, column }) => {
  expect(findNearestGridPoint(gridOf({ zoomLevel: 1 }), center)).toMatchObject({ row, column });
});
