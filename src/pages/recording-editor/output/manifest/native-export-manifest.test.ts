/*
 * Checks how a scene becomes the plans for video, overlays, cameras and sound that the native
 * helper gets. Tests with `build` start from a sample scene, and those with `planDocument` from an
 * editor document, which also passes through the export input and the export scene. Most
 * expectations convert times of the recording to times of the output: removed footage closes up,
 * title cards push later things back, and speed divides durations. The helpers below make small
 * segments, cards and texts, so that these sums can be done by hand.
 */
import { expect, test } from 'vitest';
import type { AnnotationDocument } from '#contracts/capture/annotation-document';
import { DEFAULT_CAMERA_SETTINGS } from '#contracts/capture/camera-bubble';
import type { ExportScene } from '#contracts/export/export-scene';
import type { ExportAudioPlan } from '#contracts/export/native-export-manifest';
import type { FillerBlock } from '#contracts/project/filler-block';
import type { TextOverlay } from '#contracts/project/overlays';
import { createSampleScene, createSampleSettings } from '#export-engine/testing/sample-scene';
import { computeExportVideoLayout } from '#render-model/compose/video-layout';
import { continuesCameraTake } from '#render-model/frame/camera-bubble-track';
import { getCanvasReferenceDimensions } from '#render-model/frame/canvas-crop';
import { getAnnotationStrokeOpacity } from '#render-model/overlays/annotation-render';
import { getBlurOverlayOpacity } from '#render-model/overlays/blur-overlay-render';
import { isActiveAt } from '#render-model/overlays/overlay-time';
import { createRecordingProject, type RecordingProjectState } from '../../document/recording-project';
import { createEditor } from '../../editor/editor';
import { getExportInput } from '../export-input';
import { buildExportScene } from '../start/export-scene';
import { adaptSceneToHelper } from './adapt-scene';
import { buildNativeExportManifest } from './native-export-manifest';

const { exportSettings, cursorSettings } = createSampleScene([]);
const build = (changes: Partial<ExportScene>) =>
  buildNativeExportManifest({
    scene: adaptSceneToHelper(createSampleScene(['/a.mp4'], changes)),
    assetManifest: { schemaVersion: 1, entries: [] },
  });
/** Plans the export of a document from the editor. */
const planDocument = (pieces: Partial<RecordingProjectState>) => {
  // The pieces come last, so a test can replace the default source as well as add to the project.
  const editor = createEditor();
  editor.edit(() => ({ ...createRecordingProject(), videoSrc: '/a.mp4', videoSources: ['/a.mp4'], ...pieces }));
  return build(buildExportScene(getExportInput(editor.getState(), exportSettings)));
};
/** Cuts come slightly early, so that a frame at a cut always belongs to the next clip. */
const near = (seconds: number) => expect.closeTo(seconds, 3);
/**
 * Within half a millisecond, the same tolerance as `near`, because three decimals of a second are
 * compared there.
 */
const nearMs = (milliseconds: number) => expect.closeTo(milliseconds, 0);
const segment = (id: string, startTime: number, endTime: number, speed = 1) => ({ id, startTime, endTime, speed });
/**
 * The index counts the clips before the card: 0 stands before the first clip, 1 behind it.
 */
const card = (sequenceIndex: number, duration: number) => ({ id: `card-${sequenceIndex}`, sequenceIndex, duration });
const box = { x: 0, y: 0, width: 1, height: 1 };
const text = (startTime: number, endTime: number) => ({ id: `text-${startTime}`, startTime, endTime }) as TextOverlay;

// The clips are given in the wrong order and the cards too. In the output, card 0 takes 0 to 1,
// `first` 1 to 5, card 1 5 to 7, `fast` 7 to 13 (12 seconds at double speed) and card 2 13 to 16.
// Card 7 has no place among two clips, so its 50 seconds must not count.
test('title cards move what follows them in the plans, and leave the scene as the editor has it', () => {
  const textOverlays = [text(1, 3), text(4, 5), text(5, 10)];
  const words = [4, 5].map((time) => ({ id: `${time}`, text: 'word', timelineStart: time, timelineEnd: time + 1 }));
  const { videoPlan, overlayPlan, scene } = build({
    videoSegments: [segment('fast', 4, 16, 2), segment('first', 0, 4)],
    fillerBlocks: [card(2, 3), card(1, 2), card(0, 1), card(7, 50)],
    textOverlays,
    subtitleCaptions: [{ id: 'caption', startTime: 4, endTime: 6, lines: [words] }],
  });
  expect(videoPlan.durationSeconds).toEqual(near(16));
  expect(videoPlan.segments).toMatchObject([
    { segmentId: 'first', outputStartTime: 1, outputEndTime: near(5) },
    {
      ...{ segmentId: 'fast', outputStartTime: near(7), outputEndTime: near(13) },
      ...{ sourceStartTime: 4, sourceEndTime: 16, speed: 2 },
    },
  ]);
  // A card at the very start of the video has no enter animation, and one at the very end no exit
  // animation.
  expect(overlayPlan.fillerBlocks).toMatchObject([
    { startOutputTime: 0, endOutputTime: 1, disableEnterAnimation: true, disableExitAnimation: false },
    { startOutputTime: near(5), endOutputTime: near(7), disableEnterAnimation: false, disableExitAnimation: false },
    { startOutputTime: near(13), endOutputTime: near(16), disableEnterAnimation: false, disableExitAnimation: true },
  ]);
  // The text from 5 to 10 lies in `fast`, which starts at 4 in the recording and at 7 in the
  // output: 7 + 1 / 2 = 7.5, and 7 + 6 / 2 = 10.
  expect(overlayPlan.textOverlays.map(({ startTime, endTime }) => [startTime, endTime])).toEqual([
    [near(2), near(4)],
    [near(7), near(7.5)],
    [near(7.5), near(10)],
  ]);
  expect(overlayPlan.subtitleCaptions).toMatchObject([
    {
      ...{ startTime: near(7), endTime: near(8) },
      lines: [
        [
          { timelineStart: near(7), timelineEnd: near(7.5) },
          { timelineStart: near(7.5), timelineEnd: near(8) },
        ],
      ],
    },
  ]);
  expect(scene.textOverlays).toEqual([text(1, 3), text(4, 5), text(5, 10)]);
  // Without zooms, changing styles or cursor data there is nothing to sample, and the plan says so
  // with null instead of an empty list.
  expect(videoPlan).toMatchObject({
    resolvedZoomFrames: null,
    resolvedVideoStyleFrames: null,
    resolvedCursorFrames: null,
  });
});

// A canvas that takes the shape of a very flat or narrow video has little room, so a padding of
// 300 is reduced there. The last two cases have room enough and keep both values.
test.each([
  ['fit', { width: 1200, height: 70 }, [112 / 3, 112 / 3]],
  ['fit', { width: 70, height: 1200 }, [21, 21]],
  ['fit', { width: 1600, height: 900 }, [300, 310]],
  ['16:9', { width: 1200, height: 70 }, [300, 310]],
] as const)('on a canvas "%s", the padding leaves room for a video of %j', (aspectRatio, size, [padding, own]) => {
  const settings = createSampleSettings({ aspectRatio, padding: 300 });
  const { scene, videoPlan } = planDocument({
    settings,
    sourceVideoDimensions: size,
    videoSegments: [segment('first', 0, 4), segment('bare', 4, 8), segment('framed', 8, 12)],
    segmentPaddingById: { bare: 0, framed: 310 },
  });
  expect(scene.settings.video.padding).toBeCloseTo(padding);
  expect(scene.segmentPaddingById).toEqual({ bare: 0, framed: expect.closeTo(own) });
  // A segment without a padding of its own stays undefined and doesn't receive a copy of the
  // scene's value. Zero is a real value and must not be taken for a missing one.
  expect(videoPlan.segments.map((planned) => planned.padding)).toEqual([undefined, 0, expect.closeTo(own)]);
  const canvas = getCanvasReferenceDimensions(settings.video, size);
  expect(computeExportVideoLayout(size, canvas, settings.video, 300)).not.toBeNull();
});

// With the two cards, the clips lie in the output at 1 to 5, 7 to 13, 13 to 17 and 17 to 18. A
// span is in recording time: 10 to 14 lies in `fast`, so it becomes 7 + 3 / 2 = 8.5 to 7 + 7 / 2 =
// 10.5. The span 4 to 6 runs into removed footage and stops at the cut, at 5.
test('the plan hides all that a blur hides, behind a cut, a title card and at another speed', () => {
  const videoSegments = [
    segment('first', 1, 5),
    segment('fast', 7, 19, 2),
    segment('slow', 19, 20, 0.25),
    segment('last', 20, 21),
  ];
  const blurs = [
    { span: [1, 2], output: [1, 2] },
    { span: [3, 5], output: [3, 5], isCut: true },
    { span: [4, 6], output: [4, 5], isCut: true },
    { span: [6, 9], output: [7, 8] },
    { span: [7, 9], output: [7, 8] },
    { span: [10, 14], output: [8.5, 10.5] },
    { span: [15, 19], output: [11, 13], isCut: true },
    { span: [19, 20], output: [13, 17], isCut: true },
  ].map(({ span: [startTime, endTime], output, isCut }) => ({
    blur: { ...box, id: 'blur', startTime: startTime!, endTime: endTime!, animationStyle: 'fade' as const },
    output: { from: output[0]!, to: output[1]! },
    isCut,
  }));
  for (const { blur, output, isCut } of blurs) {
    const fillerBlocks = [card(0, 1), card(1, 2)];
    const { blurOverlays } = planDocument({ videoSegments, fillerBlocks, blurOverlays: [blur] }).overlayPlan;
    const opacityAt = (time: number) =>
      isActiveAt(blurOverlays[0]!, time) ? getBlurOverlayOpacity(blurOverlays[0]!, time) : 0;
    // The blur must be complete from its first moment to its last frame at 60 frames a second. A
    // fade that ran inside the span would show what the blur hides, so it has to lie outside,
    // within 0.26 seconds.
    for (const time of [output.from, (output.from + output.to) / 2, output.to - 1 / 60])
      expect(opacityAt(time), `${blur.startTime} at ${time}`).toBeCloseTo(1);
    for (const time of [output.from - 0.26, output.to + 0.26]) expect(opacityAt(time)).toBe(0);
    // At a cut there is no fade behind the span: the blur is complete a quarter of a millisecond
    // before and gone at the cut itself, so it doesn't reach into the card or clip that follows.
    if (isCut) expect([output.to - 0.00025, output.to].map(opacityAt), 'around the cut').toEqual([1, 0]);
  }
});

test('each frame shows its own footage and blur, whatever the rounding errors of the cuts', () => {
  // Rounds to microseconds, which moves a cut slightly off its frame. Frame 91 becomes 3.033333
  // seconds, and 30 times that is 90.99999, which rounds down to frame 90 unless the plan allows
  // for it.
  const toTime = (frame: number) => Math.round((1_000_000 * frame) / 30) / 1_000_000;
  let end = 86;
  // Five frames are missing between two clips, so the first covers frames 91 to 97 and the second
  // starts at 103. A frame from the wrong side of a cut therefore has a clearly different number.
  const clips = [7, 11, 13, 17, 19, 23, 9, 14].map((length, index) => {
    const start = end + 5;
    end = start + length;
    return { start, length, segment: segment(`${index}`, toTime(start), toTime(end)) };
  });
  const { videoPlan, overlayPlan } = planDocument({
    videoSegments: clips.map((clip) => clip.segment),
    blurOverlays: clips.map((clip) => ({ ...box, ...clip.segment, animationStyle: 'none' })),
  });
  const shown = clips.flatMap((clip) =>
    Array.from({ length: clip.length }, (_, index) => ({ id: clip.segment.id, sourceFrame: clip.start + index })),
  );
  // Plays the output at 30 frames a second. Each frame must fall into the expected clip, map back
  // to the exact source frame, and have one active blur, the one with the id of its clip.
  for (const [frame, { id, sourceFrame }] of shown.entries()) {
    const time = frame / 30;
    const clip = videoPlan.segments.find(({ outputEndTime }) => time < outputEndTime)!;
    expect(clip.segmentId).toBe(id);
    expect(Math.floor(30 * (clip.sourceStartTime + time - clip.outputStartTime))).toBe(sourceFrame);
    expect(overlayPlan.blurOverlays.filter((blur) => isActiveAt(blur, time)).map((blur) => blur.id)).toEqual([id]);
  }
});

// Cuts come slightly early, which could give a negative start to things that begin with the clip.
// Camera, text, caption and word must start at exactly 0. The text from 4.9 really begins before
// the clip and keeps its lead of 0.1 seconds.
test('what begins with the video begins at zero, and a blur slightly earlier', () => {
  const whole = { startTime: 5, endTime: 7 };
  const word = { id: 'word', text: 'word', timelineStart: 5, timelineEnd: 6 };
  const camera = { id: 'camera', videoUrl: '/camera.mp4', originalStartTime: 5, originalEndTime: 7 };
  const { cameraPlan, overlayPlan } = build({
    videoSegments: [segment('first', 5, 9)],
    cameraSegments: [{ ...camera, ...whole, recordingStartTime: 0 }],
    textOverlays: [text(5, 7), text(4.9, 7)],
    subtitleCaptions: [{ id: 'caption', ...whole, lines: [[word]] }],
    blurOverlays: [{ id: 'blur', ...box, ...whole }],
  });
  const { textOverlays, subtitleCaptions, blurOverlays } = overlayPlan;
  const starts = [...cameraPlan.cameraSegments, ...textOverlays, ...subtitleCaptions].map((item) => item.startTime);
  expect(starts).toEqual([0, 0, near(-0.1), 0]);
  expect(subtitleCaptions[0]!.lines[0]![0]!.timelineStart).toBe(0);
  expect(blurOverlays[0]!.startTime).toBeLessThan(0);
});

// Both parts belong to one take, and the second goes on at second 3 of it. The shifted times in
// the plan must still fit together closely enough to be recognized as one take.
test('a camera that was split with its clip goes on without a new animation', () => {
  const take = { videoUrl: '/camera.mp4', originalStartTime: 0, originalEndTime: 9 };
  const { cameraSegments } = build({
    videoSegments: [segment('a', 0, 3), segment('b', 3, 9)],
    cameraSegments: [
      { ...take, id: 'first', startTime: 0, endTime: 3, recordingStartTime: 0 },
      { ...take, id: 'second', startTime: 3, endTime: 9, recordingStartTime: 3 },
    ],
  }).cameraPlan;
  expect(continuesCameraTake(cameraSegments[0]!, cameraSegments[1]!, [])).toBe(true);
});

// The card lies at 3 to 5 in the output, between the two clips. A camera that ends at 3 is
// extended to 5 if another visible one follows, so that it doesn't vanish during the card. A gap
// of 0.02 seconds still counts as following.
test.each<[string, number, { nextStart?: number; scene?: Partial<ExportScene> }]>([
  ['goes on until the next camera', 5, {}],
  ['goes on until a camera that starts slightly late', 5, { nextStart: 3.02 }],
  ['ends before a hidden camera', 3, { scene: { hiddenCameraSegmentIds: ['next'] } }],
  [
    'ends before a camera that is switched off',
    3,
    { scene: { cameraSettingsById: { next: { ...DEFAULT_CAMERA_SETTINGS, showCamera: false } } } },
  ],
])('at a title card, a camera %s', (_what, endTime, { nextStart = 3, scene }) => {
  const take = { videoUrl: '/camera.mp4', originalStartTime: 0, originalEndTime: 9 };
  const { cameraPlan } = build({
    videoSegments: [segment('a', 0, 3), segment('b', 3, 9)],
    fillerBlocks: [card(1, 2)],
    cameraSegments: [
      { ...take, id: 'camera', startTime: 0, endTime: 3, recordingStartTime: 0 },
      { ...take, id: 'next', startTime: nextStart, endTime: 9, recordingStartTime: 0 },
    ],
    ...scene,
  });
  expect(cameraPlan.cameraSegments[0]!.endTime).toEqual(near(endTime));
});

test('camera, padding and cursor are sampled at both ends of every segment', () => {
  const moving: Partial<ExportScene> = {
    settings: createSampleSettings({ padding: 40, borderRadius: 12 }),
    videoSegments: [segment('a', 0, 1), segment('b', 1, 4)],
    segmentPaddingById: { b: 0 },
    zoomPoints: [{ id: 'zoom', startTime: 0, endTime: 9, zoomLevel: 2, mode: 'manual', centerX: 0.25, centerY: 0.5 }],
    cursorData: { positions: [0, 4000].map((timestamp) => ({ x: 0.5, y: 0.25, timestamp })) },
    hiddenCursorSegmentIds: ['b'],
  };
  const {
    resolvedZoomFrames: zooms,
    resolvedVideoStyleFrames: styles,
    resolvedCursorFrames: cursors,
  } = build(moving).videoPlan;
  // Zooms are sampled for each segment at 30 a second with both ends: 31 for one second and 91 for
  // three. Styles run through all four seconds at 30 a second, which gives 121, and the cursor at
  // 60, which gives 241.
  expect([zooms, styles, cursors].map((frames) => frames?.length)).toEqual([31 + 91, 121, 241]);
  // One sample ends segment `a` and the other begins `b`, so that a zoom can jump at the cut.
  expect(zooms!.filter(({ timestamp }) => Math.abs(timestamp - 1000) < 1)).toHaveLength(2);
  expect(zooms!.at(-1)).toMatchObject({
    timestamp: nearMs(4000),
    zoom: expect.closeTo(2),
    centerX: expect.closeTo(320, 0),
    centerY: expect.closeTo(360, 0),
  });
  // Segment `b` has a padding of 0, and its rounded corners disappear along with the padding.
  expect([styles![0], styles!.at(-1)]).toMatchObject([
    { padding: 40, borderRadius: 12 },
    { padding: 0, borderRadius: 0 },
  ]);
  // Sample 10 is at 0.17 seconds in `a`, sample 200 at 3.33 seconds in `b`, where the cursor is
  // hidden.
  expect([cursors![10], cursors![200]]).toMatchObject([{ x: expect.closeTo(0.5), visible: true }, { visible: false }]);
  // The crop keeps the lower half, from 0.5 down. The cursor stays at 0.25, outside of it, so it
  // must not be visible in any sample.
  const cropped = build({ ...moving, cropRegion: { x: 0, y: 0.5, width: 1, height: 0.5 } }).videoPlan;
  expect(cropped.resolvedCursorFrames!.some(({ visible }) => visible)).toBe(false);
  expect(build({ ...moving, cursorSettings: { ...cursorSettings, mode: 'disable' } }).videoPlan).toMatchObject({
    resolvedCursorFrames: null,
    cursorData: moving.cursorData,
  });
});

// The output has `a` at 0 to 1, `b` at 1 to 2 and `c` at 2 to 3 seconds. The point at 1500 lies in
// removed footage and moves to the start of `b`. The one at 2500 is half a second into `b`, so it
// comes at 1000 + 500 / 2 = 1250. No point falls into `c`, which gets no stroke.
test('a stroke that runs over a cut begins again where the next segment does', () => {
  const points = [500, 1500, 2500, 9000].map((timestamp, x) => ({ x, y: 0, timestamp }));
  const annotationData = {
    strokes: [{ id: 'line', startedAt: 500, completedAt: 9000, points }],
  } as unknown as AnnotationDocument;
  const { strokes } = build({
    videoSegments: [segment('a', 0, 1), segment('b', 2, 4, 2), segment('c', 5, 6)],
    annotationData,
  }).overlayPlan.annotationData!;
  expect(strokes).toMatchObject([
    { id: 'line:a', startedAt: 500, completedAt: nearMs(1000), points: [{ x: 0, timestamp: 500 }] },
    {
      id: 'line:b',
      startedAt: nearMs(1000),
      completedAt: nearMs(2000),
      points: [
        { x: 1, timestamp: nearMs(1000) },
        { x: 2, timestamp: nearMs(1250) },
      ],
    },
  ]);
});

// A finished stroke stays visible for a while. At 1000, just 200 milliseconds after its end, it
// must still be complete if the same footage goes on, and be gone if the cut leads to other
// footage.
test.each([
  ['the footage goes on', segment('b', 1, 4), 1],
  ['other footage follows', segment('c', 8, 9), 0],
])('a stroke that was drawn just before a cut: %s', (_, next, opacityBehindCut) => {
  const points = [500, 800].map((timestamp, x) => ({ x, y: 0, timestamp }));
  const annotationData = { strokes: [{ id: 'line', startedAt: 500, completedAt: 800, points }] };
  const [stroke] = build({
    videoSegments: [segment('a', 0, 1), next],
    annotationData: annotationData as unknown as AnnotationDocument,
  }).overlayPlan.annotationData!.strokes;
  expect(getAnnotationStrokeOpacity(stroke!, 500)).toBeGreaterThan(0.5);
  expect(getAnnotationStrokeOpacity(stroke!, 1000)).toBe(opacityBehindCut);
});

/**
 * Full volume without a fade changes nothing about the sound, so the source can be copied instead
 * of encoded again.
 */
const plain = { volume: 100, fadeOutEnabled: false, endVolume: 100, fadeDuration: 0 };
const voiceoverSegments = [{ id: 'voice', audioUrl: '/voice.m4a', startTime: 0, endTime: 1 }];

// A GIF drops the sound and the voiceovers. A share without sound still gets an audio track, but a
// silent one without a source and without the voiceovers.
test.each<[string, Partial<ExportScene>, Partial<ExportAudioPlan>]>([
  ['untouched', {}, { copySourceAudio: true, sourceAudioPath: '/a.mp4', forceReencode: false }],
  ['a muted segment', { mutedVideoAudioSegmentIds: ['whole'] }, { copySourceAudio: false }],
  [
    'a quieter segment',
    { videoAudioSegmentSettingsById: { whole: { ...plain, volume: 50 } } },
    { copySourceAudio: false },
  ],
  [
    'a GIF',
    { exportSettings: { ...exportSettings, format: 'gif' }, voiceoverSegments },
    { includeAudioTrack: false, voiceoverSegments: [] },
  ],
  [
    'a share without sound',
    { exportSettings: { ...exportSettings, compression: 'share' }, includeAudioTrack: false, voiceoverSegments },
    {
      includeAudioTrack: true,
      renderSilence: true,
      sourceAudioPath: null,
      voiceoverSegments: [],
      targetBitrate: 128_000,
    },
  ],
])('the sound of a project: %s', (_, changes, plan) => {
  expect(build({ audioTrackSettings: plain, ...changes }).audioPlan).toMatchObject(plan);
});

// The tall clip fits the canvas by its height: 720 × 600 / 1000 = 432 pixels wide, with its left
// edge at 424. A center of 0 is limited so that the zoom stays on the clip, which puts it at 424 +
// 108 = 532.
test('a zoom looks at its own clip, whatever the shape of the largest one', () => {
  const { resolvedZoomFrames: zooms } = build({
    videoSegments: [segment('wide', 0, 1), { ...segment('tall', 1, 4), sourceIndex: 1 }],
    canvasReferenceDimensions: { width: 1280, height: 720 },
    sourceDimensions: [
      { width: 1280, height: 720 },
      { width: 600, height: 1000 },
    ],
    zoomPoints: [{ id: 'zoom', startTime: 1.5, endTime: 9, zoomLevel: 2, mode: 'manual', centerX: 0, centerY: 0.5 }],
  }).videoPlan;
  // The tall clip is 432 pixels wide in the middle of the canvas. The zoom shows half of that, from the clip's left
  // edge on.
  expect(zooms!.at(-1)!.centerX).toBeCloseTo((1280 - 432) / 2 + 432 / 4, 0);
});

// Compares the zoom where the second clip begins, at 2 seconds without the card and at 4 with it.
// The zoom starts 0.3 seconds before the cut, so it is still moving there, and a difference can be
// seen.
test('behind a title card, a zoom is where the recording has it', () => {
  const zoomAfter = (fillerBlocks: FillerBlock[]) => {
    const { videoPlan } = build({
      videoSegments: [segment('a', 0, 2), segment('b', 2, 6)],
      fillerBlocks,
      zoomPoints: [
        { id: 'zoom', startTime: 1.7, endTime: 9, zoomLevel: 2, mode: 'manual', centerX: 0.5, centerY: 0.5 },
      ],
    });
    const { outputStartTime } = videoPlan.segments[1]!;
    // Two samples can lie at a cut, one for each clip, so the search takes the last one that is
    // not later than the start of the second clip.
    return videoPlan.resolvedZoomFrames!.findLast(({ timestamp }) => timestamp <= 1000 * outputStartTime)!.zoom;
  };
  expect(zoomAfter([card(1, 2)])).toBeGreaterThan(zoomAfter([]) + 0.05);
});

// The picture is twice as wide as high: half of a 2:1 frame by half its height. In the square clip
// the same shape needs the full width at half the height, so one set of fractions can't serve both
// clips and the picture is split at the cut.
test('a picture that crosses into a clip of another shape becomes one for each, and shows no earlier than before', () => {
  const picture = { ...box, width: 0.5, height: 0.5, src: '/logo.png', animation: 'fade', frameAspect: 2 };
  const { imageOverlays } = build({
    videoSegments: [segment('wide', 0, 2), { ...segment('tall', 3, 5), sourceIndex: 1 }],
    sourceDimensions: [
      { width: 800, height: 400 },
      { width: 400, height: 400 },
    ],
    imageOverlays: [
      { ...picture, id: 'within', startTime: 0, endTime: 1 },
      { ...picture, id: 'across', startTime: 1, endTime: 4, animationSettings: { delay: 0.5 } },
    ],
  }).overlayPlan;
  // The delay of 0.5 moves the start of `across` from 1 to 1.5, because its parts have no
  // animation left that could wait. Without a fade, the second part doesn't appear anew at the
  // cut. `within` stays in one clip and keeps its animation.
  expect(imageOverlays).toMatchObject([
    { id: 'within', width: 0.5, startTime: near(0), endTime: near(1), animation: 'fade' },
    { width: 0.5, startTime: near(1.5), endTime: near(2), animation: 'none' },
    { width: 1, height: 0.5, startTime: near(2), endTime: near(3), animation: 'none' },
  ]);
});
