/*
 * Checks how a zoom that spans cuts is divided into drawn pieces, and how the view moves over
 * them. The first table compares the printed pieces for clips of various lengths. The other tests
 * feed the pieces and a made-up cursor track to `getZoomStateAtTime`, sampling on both sides of a
 * cut. The last one also edits the video behind the zoom to check that the result keeps its
 * identity.
 */
import { expect, test } from 'vitest';
import type { ZoomPoint } from '#contracts/project/zoom-point';
import { getZoomStateAtTime } from '#render-model/zoom/zoom-state';
import { createSampleEditor, type Range } from '../testing/sample-editor';
import { getDrawnZooms } from './drawn-zooms';
import { createRecordingProject } from './recording-project';
import { createZoomPoint } from './zoom-edits';

const createZoom = ([startTime, endTime]: Range, change: Partial<ZoomPoint> = {}): ZoomPoint => ({
  ...createZoomPoint(createRecordingProject(), { startTime, endTime }),
  zoomLevel: 2,
  ...change,
});

const LONG_CLIPS: Range[] = [
  [0, 5],
  [7, 10],
  [12, 20],
];
/**
 * The clips at 6 and 12 last only 0.4 s, below the 0.6 s limit for pieces at an end of a zoom. A
 * zoom over 4.5-14.5 therefore loses two pieces at each end.
 */
const MIXED_CLIPS: Range[] = [
  [0, 5],
  [6, 6.4],
  [7, 10],
  [12, 12.4],
  [14, 20],
];
const SHORT_CLIPS: Range[] = [
  [0, 0.5],
  [2, 2.5],
  [4, 4.5],
];

test.each<[string, Range[], Range, boolean | undefined, string]>([
  ['within a clip stays whole', LONG_CLIPS, [1, 4], undefined, '1-4'],
  ['over cuts holds its view into each next piece', LONG_CLIPS, [2, 15], undefined, '2-5 hold, 7-10 hold, 12-15'],
  ['leaves out short pieces at its ends', LONG_CLIPS, [4.5, 12.5], undefined, '7-10'],
  ['leaves out several short pieces', MIXED_CLIPS, [4.5, 14.5], undefined, '7-10'],
  ['only zooms out in a last short clip', LONG_CLIPS, [4.3, 12.8], undefined, '4.3-5 hold, 7-10 hold, 12-12.8 out'],
  ['needs no time where it holds, or at the start', LONG_CLIPS, [0, 12.5], true, '0-5 hold, 7-10 hold, 12-12.5 hold'],
  ['zooms out at its end if it must not hold', LONG_CLIPS, [2, 10], false, '2-5 hold, 7-10'],
  [
    'takes short clips if there are no others',
    SHORT_CLIPS,
    [0.1, 4.5],
    undefined,
    '0.1-0.5 hold, 2-2.5 hold, 4-4.5 out',
  ],
])('a zoom that %s', (_what, clips, range, holdZoom, expected) => {
  const { project } = createSampleEditor(clips);
  const zoomPoints = [createZoom(range, holdZoom === undefined ? {} : { holdZoom })];
  const drawn = getDrawnZooms({ ...project(), zoomPoints });
  const print = ({ startTime, endTime, holdZoom, zoomLevel }: ZoomPoint) =>
    `${startTime}-${endTime}${holdZoom ? ' hold' : ''}${zoomLevel === 1 ? ' out' : ''}`;
  expect(drawn.map(print).join(', ')).toBe(expected);
  // An undivided zoom must come back in the very same array. The lone piece 7-10 is a new object,
  // so there the array must differ.
  expect(drawn === zoomPoints).toBe(drawn.length === 1 && drawn[0] === zoomPoints[0]);
});

test.each<[string, Partial<ZoomPoint>]>([
  ['', { animationDuration: 1 }],
  [' of an older project', { easeInDuration: 0.8, easeOutDuration: 0.3 }],
])('a zoom%s leaves calmly in a last short clip, wherever the cursor is', (_which, times) => {
  const { project } = createSampleEditor(LONG_CLIPS);
  // Without `animationDuration`, the second case relies on its two ease times. The last piece,
  // 12-12.9, is shorter than either case needs (1 s, or 0.8 + 0.3 s), so it only zooms out.
  const { animationDuration: _duration, ...zoom } = createZoom([2, 12.9], { mode: 'auto' });
  const drawn = getDrawnZooms({ ...project(), zoomPoints: [{ ...zoom, ...times }] });
  const positions = Array.from({ length: 1000 }, (_, at) => ({ x: at < 550 ? 0.8 : 0.1, y: 0.5, timestamp: 20 * at }));
  const views = [9.9999, ...Array.from({ length: 31 }, (_, step) => 12 + 0.03 * step)].map((time) =>
    getZoomStateAtTime(drawn, time, { cursorData: { positions }, canConnect: () => false }),
  );
  // Each step is the earlier value minus the later one, so positive means falling. The first step
  // spans the cut.
  const steps = (['zoomLevel', 'centerX'] as const).map((key) =>
    views.slice(1).map((view, index) => views[index]![key] - view[key]),
  );
  // At level 2 the view is half as wide as the frame, so its centre stops at 0.75 although the
  // cursor is at 0.8.
  expect(views[0]).toMatchObject({ zoomLevel: 2, centerX: expect.closeTo(0.75, 3) });
  expect(views.at(-1)).toMatchObject({ zoomLevel: 1, centerX: 0.5 });
  expect(Math.min(...steps.flat())).toBeGreaterThanOrEqual(-1e-9);
  expect(Math.max(...steps.flat())).toBeLessThan(0.15);
});

test('the view neither jumps nor zooms out at a cut, and edits elsewhere keep the drawn zooms', () => {
  const { project, zooms, segments } = createSampleEditor(LONG_CLIPS);
  zooms.add({ startTime: 2, endTime: 15 });
  const { id } = project().zoomPoints[0]!;
  zooms.update(id, { mode: 'auto', zoomLevel: 2 });
  // The cursor crosses the video while the recording is cut.
  const positions = Array.from({ length: 1000 }, (_, at) => ({ x: at < 300 ? 0.2 : 0.8, y: 0.5, timestamp: 20 * at }));
  const drawn = getDrawnZooms(project());
  const viewAt = (time: number) =>
    getZoomStateAtTime(drawn, time, { cursorData: { positions }, canConnect: () => false });
  // The cursor crosses at 6 s, inside the cut from 5 to 7. The view must still be held at 7 and
  // have caught up by 8.
  const [before, after, later] = [4.9999, 7, 8].map(viewAt);
  expect(before).toMatchObject({ zoomLevel: 2, cameraOverlayBlend: 1, centerX: expect.closeTo(0.25, 3) });
  expect(after).toMatchObject({ zoomLevel: 2, cameraOverlayBlend: 1, centerX: expect.closeTo(0.25, 3) });
  expect(later).toMatchObject({ zoomLevel: 2, centerX: expect.closeTo(0.75, 2) });

  // Both edits lie behind the zoom's end at 15, so its pieces keep their times.
  segments.split(18);
  segments.update(project().videoSegments.at(-1)!.id, { speed: 2 });
  expect(getDrawnZooms(project())).toBe(drawn);
});
