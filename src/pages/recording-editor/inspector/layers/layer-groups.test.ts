/*
 * Checks which layers each track lists, in which order and at which times of the finished video.
 * Each test builds a sample project, passes it to a function of `LAYERS_OF_TRACK` and compares the
 * result as lines of text.
 */
import { expect, test } from 'vitest';
import { createSampleEditor } from '../../testing/sample-editor';
import { LAYERS_OF_TRACK, type Layer } from './layer-groups';

/**
 * Writes a layer as its kind and times, followed by its children indented by two spaces, so one
 * string array shows order, nesting and times together.
 */
const describeLayers = (layers: readonly Layer[]): string[] =>
  layers.flatMap(({ kind, timelineStart, timelineEnd, children = [] }) => [
    `${kind} ${timelineStart}-${timelineEnd}`,
    ...describeLayers(children).map((child) => `  ${child}`),
  ]);

/**
 * Two segments that meet at 10 seconds. The tests refer to them as `a` and `b`.
 */
const HALVES = [
  [0, 10],
  [10, 20],
] as const;
const BOX = { x: 0, y: 0, width: 0.2, height: 0.2 };

// The first card takes 10-15, so segment `b` starts at 15 and, at half speed, lasts 20 seconds.
// The image at 15-16 begins 5 seconds into `b`, which gives 15 + 5 / 0.5 = 25, and ends at 27. The
// blur at 8-12 crosses the cut and ends at 15 + 2 / 0.5 = 19, yet is listed only under the first
// segment.
test('cards and segments stand in the order of play, each overlay once, with their times in the finished video', () => {
  const sample = createSampleEditor(HALVES, {
    imageOverlays: [
      { ...BOX, id: 'late', src: '', startTime: 15, endTime: 16 },
      { ...BOX, id: 'at-the-cut', src: '', startTime: 10, endTime: 11 },
      { ...BOX, id: 'up-to-the-card', src: '', startTime: 8, endTime: 10 },
    ],
  });
  // The later card is added first, so the expected order cannot come from the order of insertion.
  sample.addCard(2);
  sample.addCard(1);
  sample.segments.update('b', { speed: 0.5 });
  const blurOverlays = [{ ...BOX, id: 'over-both', startTime: 8, endTime: 12 }];
  expect(describeLayers(LAYERS_OF_TRACK.video({ ...sample.project(), blurOverlays }))).toEqual([
    'segment 0-10',
    '  blur 8-19',
    '  image 8-10',
    'transition 10-15',
    'segment 15-35',
    '  image 15-17',
    '  image 25-27',
    'scene 35-40',
  ]);
});

test('a blur is listed as far as it shows, under the segment that it covers by more than a rounding error', () => {
  const sample = createSampleEditor([
    [0, 8],
    [10, 20],
  ]);
  sample.addCard(1);
  // Footage from 8 to 10 is trimmed away. The first blur reaches only a billionth of a second into
  // the second segment, which must not count, so it ends at 8. The second blur starts just as
  // little before 10 and must be listed under the second segment.
  const blurOverlays = [
    { ...BOX, id: 'beyond-the-trimmed-end', startTime: 6, endTime: 10 + 1e-9 },
    { ...BOX, id: 'from-the-cut', startTime: 10 - 1e-9, endTime: 12 },
  ];
  expect(describeLayers(LAYERS_OF_TRACK.video({ ...sample.project(), blurOverlays }))).toEqual([
    'segment 0-8',
    '  blur 6-8',
    'transition 8-13',
    'segment 13-23',
    '  blur 13-15',
  ]);
});

test('a zoom follows its footage when the segment is moved', () => {
  const sample = createSampleEditor(HALVES);
  // Zoom times refer to the recording. The zoom starts 2 seconds into `b`, so it plays at 2-5 once
  // `b` comes first.
  sample.zooms.add({ startTime: 12, endTime: 15 });
  sample.segments.move('b', 0);
  expect(describeLayers(LAYERS_OF_TRACK.zoom(sample.project()))).toEqual(['zoom 2-5']);
});

/**
 * Voiceover times are already those of the finished video, so 3-6 is expected unchanged.
 */
const VOICEOVER = { id: 'take', audioUrl: 'take.webm', startTime: 3, endTime: 6 };

test.each([
  { what: 'each segment', pieces: {}, rows: ['audio 0-10', 'audio 10-20'] },
  { what: 'no deleted sound', pieces: { deletedVideoAudioSegmentIds: ['a'] }, rows: ['audio 10-20'] },
  { what: 'nothing of a silent recording', pieces: { hasRecordedAudio: false }, rows: [] },
  { what: 'nothing once the track is removed', pieces: { audioTrackEnabled: false }, rows: [] },
  {
    what: 'voiceovers in place of the recorded sound',
    pieces: { voiceoverSegments: [VOICEOVER] },
    rows: ['audio 3-6'],
  },
])('the audio group lists $what', ({ pieces, rows }) => {
  const project = { ...createSampleEditor(HALVES).project(), ...pieces };
  expect(describeLayers(LAYERS_OF_TRACK.audio(project))).toEqual(rows);
});
