/*
 * Tests where the camera bubble lies, which clip it shows at a time and how it moves or fades.
 * Most tests build a track from short camera clips, look up the active clip and pass it on to the
 * transition. All tracks share three video clips with different speeds, whose cuts at 2 and 6
 * seconds decide when a camera clip is over or may show early. The expected numbers follow from
 * these times, so changing the shared clips affects many tests.
 */
import { expect, test } from 'vitest';
import { type CameraSegment, type CameraSettings, DEFAULT_CAMERA_SETTINGS } from '#contracts/capture/camera-bubble';
import { computeCameraOverlayPlacement } from './camera-bubble-layout';
import {
  type CameraTrack,
  findActiveCameraSegment,
  getCameraSegmentOpacity,
  resolveCameraTransition,
} from './camera-bubble-track';

/**
 * The recording starts at the clip's own start time by default, so clips that follow each other
 * without a gap continue the same take.
 */
const clip = (id: string, startTime: number, endTime: number, changes: Partial<CameraSegment> = {}): CameraSegment => ({
  id,
  startTime,
  endTime,
  videoUrl: 'camera',
  recordingStartTime: startTime,
  originalStartTime: startTime,
  originalEndTime: endTime,
  ...changes,
});

/**
 * The file lasts 6 seconds, which limits the camera time. Clips with another URL count as not
 * opened.
 */
const videos = new Map([['camera', { duration: 6 }]]);
const toTrack = (cameraSegments: CameraSegment[], cameraSettingsById: CameraTrack['cameraSettingsById'] = {}) => ({
  cameraSegments,
  cameraSettingsById,
  videoSegments: [
    { id: 'normal', startTime: 0, endTime: 2, speed: 1 },
    { id: 'fast', startTime: 2, endTime: 6, speed: 2 },
    { id: 'slow', startTime: 6, endTime: 7, speed: 0.5 },
  ],
});

// The bubble is a quarter of the shorter side: 1080 / 4 = 270 on the canvas and 800 / 4 = 200 on
// the video. With a padding of 32, x is 1920 - 270 - 32 = 1618 or 200 + 1500 - 200 - 32 = 1468,
// and a blend of 0.5 gives their middle, 1543.
test.each<[Partial<CameraSettings>, number, object]>([
  [{}, 0, { x: 1618, y: 778, w: 270, h: 270 }],
  [{ shape: '9:16', horizontalAlignment: 'left', verticalAlignment: 'middle' }, 0, { x: 32, y: 405, w: 151.875 }],
  [{ positionMode: 'screen' }, 0, { x: 0, y: 0, w: 1920, h: 1080, isScreen: true }],
  [{ positionMode: 'video' }, 0, { x: 1468, y: 668, h: 200 }],
  [{ positionMode: 'video' }, 0.5, { x: 1543, y: 723, h: 235 }],
])('a bubble with %j, zoomed by %d, lies at %j', (changes, blend, rect) => {
  const settings = { ...DEFAULT_CAMERA_SETTINGS, ...changes };
  const [canvas, video] = [
    { width: 1920, height: 1080 },
    { x: 200, y: 100, width: 1500, height: 800 },
  ];
  expect(computeCameraOverlayPlacement({ settings, canvas, video, blend }).rect).toMatchObject(rect);
});

test.each([
  ['video', 'video'],
  ['video', 'canvas'],
  ['canvas', 'video'],
] as const)('during a zoom, a bubble glides from its place on the %s to that on the %s', (from, to) => {
  const previousSettings = { ...DEFAULT_CAMERA_SETTINGS, positionMode: from };
  const settings = { ...DEFAULT_CAMERA_SETTINGS, positionMode: to, horizontalAlignment: 'left' as const };
  const area = {
    canvas: { width: 1920, height: 1080 },
    video: { x: 200, y: 100, width: 1500, height: 800 },
    blend: 0.9,
  };
  // The blend applies to both ends of the move, each by its own position mode, so the ends must
  // equal the places without a transition.
  const placeAt = (progress: number) =>
    computeCameraOverlayPlacement({
      ...area,
      settings,
      transition: { previousSettings, mode: 'corner-to-corner', progress },
    }).rect;
  expect(placeAt(0)).toEqual(computeCameraOverlayPlacement({ ...area, settings: previousSettings }).rect);
  expect(placeAt(1)).toEqual(computeCameraOverlayPlacement({ ...area, settings }).rect);
});

test('the last clip that is shown and has a file wins, and stops short of its end', () => {
  const clips = [clip('a', 0, 9), clip('b', 1, 9), clip('off', 2, 9), clip('lost', 3, 9, { videoUrl: 'lost' })];
  const active = findActiveCameraSegment(8, toTrack(clips, { off: { showCamera: false } }), videos);
  // The loop runs from the last clip back: 'lost' has no file and 'off' is hidden, so 'b' is next.
  // Its camera time would be 1 + (8 - 1) = 8, which is cut to just before the file's end at 6.
  expect(active).toMatchObject({ segment: { id: 'b' }, cameraTime: 6 - 1 / 120 });
});

test.each([
  ['just before a cut', 2 - 1e-7, 'first'],
  ['where a clip without a camera begins', 2, undefined],
  ['before a camera that begins in the middle of a clip', 2.95, undefined],
  ['where a clip begins whose camera starts slightly later', 6, 'late'],
  ['in the last picture of the video', 7, 'late'],
])('%s, the camera is that of the visible clip', (_, time, id) => {
  // The first camera ends at the cut, apart from a rounding error.
  const clips = [clip('first', 1, 2 + 1e-15), clip('second', 3, 6), clip('late', 6.02, 7)];
  // A recording start of 0 is needed for the early start, which is refused to clips that begin
  // later in their file. So 'late' shows at 6, 0.02 seconds early, while 'second' doesn't show at
  // 2.95, because no video clip begins near 3.
  const track = toTrack(clips.map((camera) => ({ ...camera, recordingStartTime: 0 })));
  expect(findActiveCameraSegment(time, track, videos)?.segment.id).toBe(id);
});

test('a camera that starts slightly later than its clip moves from the place of the one before', () => {
  const clips = [clip('a', 0, 2), clip('b', 2.02, 4, { recordingStartTime: 0 })];
  const track = toTrack(clips, { b: { verticalAlignment: 'top' } });
  const active = findActiveCameraSegment(2, track, videos)!;
  // The raw camera time is 2 - 2.02 = -0.02, which is raised to 0, as is the elapsed time of the
  // move.
  expect(active).toMatchObject({ segment: { id: 'b' }, cameraTime: 0 });
  expect(resolveCameraTransition(2, active, track)).toMatchObject({ progress: 0 });
});

// Progress is 0.25 divided by the duration, for example 0.25 / 0.4 = 0.625. A move between corners
// takes 0.5 seconds even with a stored duration of 2. The second case moves without any changed
// setting, because its recording jumps from 2 to 4 seconds.
test.each<[Partial<CameraSettings>, Partial<CameraSegment>, object | null]>([
  [{}, {}, null],
  [{}, { recordingStartTime: 4 }, { mode: 'position', progress: 0.625 }],
  [{ verticalAlignment: 'top', animationDuration: 2 }, {}, { mode: 'corner-to-corner', progress: 0.5 }],
  [{ verticalAlignment: 'top', positionTransitionStyle: 'slide' }, {}, { mode: 'slide', progress: 0.25 / 1.4 }],
  [{ positionMode: 'screen' }, {}, { mode: 'screen-slide', progress: 0.25 / 0.65 }],
  [{ scale: 50, animationDuration: 0 }, {}, null],
])('a quarter second into a clip with %j and %j, the move is %j', (settings, changes, move) => {
  const clips = [clip('a', 0, 2), clip('b', 2, 4, changes)];
  const track = toTrack(clips, { b: settings });
  const active = findActiveCameraSegment(2.25, track, videos)!;
  // A null stays null here, so those cases expect that there is no transition at all.
  expect(resolveCameraTransition(2.25, active, track)).toEqual(move && expect.objectContaining(move));
});

test('a short clip of a voiceover never shows in full', () => {
  // In the middle, both ends are 0.1 seconds away, and 0.1 / 0.3 is the highest opacity the clip
  // reaches.
  expect(getCameraSegmentOpacity(clip('a', 1, 1.2, { voiceoverSegmentId: 'voice' }), 1.1)).toBeCloseTo(1 / 3);
});

test("a voiceover's camera keeps its speed over clips that were sped up or slowed down", () => {
  const voice = { voiceoverSegmentId: 'voice', recordingStartTime: 0 };
  const cameraTimeAt = (time: number, takes: CameraSegment[]) =>
    findActiveCameraSegment(time, toTrack(takes), videos)!.cameraTime;
  const times = [1.5, 4, 6, 6.5, 7];
  // Each stretch counts divided by its speed: at 6, one second at normal speed and four at double
  // speed give 1 + 4 / 2 = 3. The half second up to 6.5 then adds 0.5 / 0.5 = 1.
  expect(times.map((time) => cameraTimeAt(time, [clip('a', 1, 7, voice)]))).toEqual([0.5, 2, 3, 4, 5]);
  // Without a voiceover the speed is ignored: 1 + (4 - 1) = 4.
  expect(cameraTimeAt(4, [clip('a', 1, 7)])).toBe(4);
});
