/*
 * Checks where a new zoom lands for a given time, and when it is offered at the pointer. The table
 * feeds existing zooms and stretches of footage straight into the placement and compares the whole
 * range, or null where nothing fits. Times are recording times, so a range that crosses cuts looks
 * longer than the footage it covers: 19 to 43 holds 1 + 2 + 3 = 6 seconds.
 */
import { expect, test } from 'vitest';
import { createFootageMap } from '#render-model/timeline/footage-map';
import { item, scaleOf, span } from '../testing/sample-scale';
import { findZoomAtPointer, placeNewZoomBlock } from './zoom-placement';

// In a recording of 50 seconds, a new zoom is 2.5 to 6 seconds long. Title cards divide the stretches of footage.
test.each([
  ['takes its full length where there is room', 10, [], [[span(0, 50)]], span(10, 16)],
  ['begins after the zoom under the playhead', 5, [span(4, 9)], [[span(0, 50)]], span(9, 15)],
  ['ends at the next zoom', 10, [span(13, 20)], [[span(0, 50)]], span(10, 13)],
  ['skips gaps that are too short', 10, [span(21, 25), span(12, 20)], [[span(0, 50)]], span(25, 31)],
  ['goes on over cuts', 19, [], [[span(0, 20), span(30, 32), span(40, 50)]], span(19, 43)],
  ['begins behind a cut under the playhead', 20, [], [[span(0, 20), span(30, 50)]], span(30, 36)],
  ['ends at a title card', 17, [], [[span(0, 20)], [span(20, 50)]], span(17, 20)],
  ['moves on behind a title card that is too near', 19, [], [[span(0, 20)], [span(30, 50)]], span(30, 36)],
  ['has no place at the very end', 48, [], [[span(0, 50)]], null],
  ['takes a short stretch whole', 11, [], [[span(0, 9)], [span(10, 12)], [span(14, 50)]], span(10, 12)],
  ['takes the short stretch behind a card that is too near', 8, [], [[span(0, 9)], [span(10, 12)]], span(10, 12)],
  ['shares a short stretch with no other', 11, [span(10, 11)], [[span(10, 12)], [span(14, 50)]], span(14, 20)],
])('a new zoom %s', (_name, time, zoomPoints, stretches, expected) => {
  expect(placeNewZoomBlock({ zoomDuration: 50, zoomPoints }, createFootageMap(stretches), time)).toEqual(expected);
});

test('a zoom that would be too narrow to grab is offered at the pointer only once the timeline is zoomed in', () => {
  const scale = scaleOf([item('a', 0, 3000)]);
  // At 3000 seconds, the zoom's length reaches its upper limit of 24 seconds, which is 0.8 % of
  // the timeline.
  const track = { zoomDuration: 3000, zoomPoints: [] };
  expect(findZoomAtPointer(scale, track, 100)).toBeNull();
  // At 2000 px, 0.8 % is exactly the 16 px that a block needs, so this also covers the lower limit
  // itself.
  expect(findZoomAtPointer({ ...scale, contentWidth: 2000 }, track, 100)).toEqual(span(100, 124));
});
