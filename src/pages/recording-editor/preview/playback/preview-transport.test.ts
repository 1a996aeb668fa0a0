/*
 * Plays whole arrangements of clips and title cards on fake media elements with a fake clock, and
 * checks what is seen and heard. `setUp` connects an editor and its store with a
 * `PreviewTransport` and three pairs of elements, for picture, camera and sound. `run` then moves
 * the media, the transport and the clock on in small steps and returns one observation for each.
 * Tests compare these observations with the clips, or look at the seeks, rates and volumes of the
 * elements after a disturbance.
 */
import { afterEach, describe, expect, test, vi } from 'vitest';
import type { CameraSegment } from '#contracts/capture/camera-bubble';
import type { FillerBlock } from '#contracts/project/filler-block';
import type { VideoSegment } from '#contracts/project/video-segment';
import { type EditorActions, getActions } from '../../actions/editor-actions';
import { createTransport } from '../../actions/transport';
import { DEFAULT_AUDIO_SETTINGS } from '../../document/project-defaults';
import { createRecordingProject, type RecordingProjectState } from '../../document/recording-project';
import { createEditor } from '../../editor/editor';
import { getSnapshotTimelineTime } from '../playback-store';
import { readPreviewInputs } from '../preview-inputs';
import { FakeMedia } from '../testing/fake-media';
import { createFramePacer } from './frame-pacer';
import { MediaPair } from './media-pair';
import { PreviewTransport } from './preview-transport';

/**
 * Length of one step of the fake clock. `run` divides by it, so the durations given to it must be
 * multiples: 550 ms makes 55 steps.
 */
const FRAME_MS = 10;
const SOUND_LATENCY_MS = 20;

/**
 * The id is made from the start time, and tests use it as a key, such as 'segment 0' for audio
 * settings. Segments of one arrangement therefore need different start times.
 */
const segment = (startTime: number, endTime: number, more: Partial<VideoSegment> = {}): VideoSegment => ({
  id: `segment ${startTime}`,
  startTime,
  endTime,
  ...more,
});

/**
 * Takes the footage of a segment from another place than its video time. `segment(0, 2, from(0,
 * 20, 22))` lies at 0 to 2 s of the video but plays 20 to 22 s of the first file.
 */
const from = (sourceIndex: number, sourceStartTime: number, sourceEndTime: number) => ({
  sourceIndex,
  sourceStartTime,
  sourceEndTime,
});

/**
 * `sequenceIndex` is the number of segments before the card: 0 lies in front of the first segment,
 * 1 between the first and the second, and the number of segments after the last.
 */
const card = (sequenceIndex: number, duration: number): FillerBlock => ({
  id: `card ${sequenceIndex}`,
  sequenceIndex,
  duration,
  animationDuration: 0.5,
});

/**
 * The camera's own times equal the video times, so camera and screen are in sync when both
 * elements show the same time. Tests compare the two clocks directly.
 */
const cameraOver = ({ startTime, endTime }: VideoSegment): CameraSegment => ({
  id: `camera ${startTime}`,
  startTime,
  endTime,
  videoUrl: 'camera',
  recordingStartTime: startTime as number,
  originalStartTime: startTime,
  originalEndTime: endTime,
});

/** Sets up an editor whose preview plays fake media with a fake clock. */
function setUp(pieces: Partial<RecordingProjectState>) {
  const editor = createEditor({
    ...createRecordingProject(),
    videoSrc: 'first',
    videoSources: ['first', 'second'],
    duration: 60,
    hasRecordedAudio: true,
    audioTrackEnabled: true,
    ...pieces,
  });
  const { store } = editor;
  const pair = (label: string) => new MediaPair([new FakeMedia(), new FakeMedia()], label);
  const [video, camera, sound] = [pair('primary video'), pair('camera'), pair('video audio')];
  const elements = [video, camera, sound].flatMap(({ elements }) => elements);
  const [onStarted, onEnded] = [vi.fn(), vi.fn()];
  let nowMs = 0;
  let inputs = readPreviewInputs(editor.getState());
  const options = {
    ...{ store, getInputs: () => inputs, now: () => nowMs, onStarted, onEnded },
    ...{ video, camera, sound, getSoundLatency: () => SOUND_LATENCY_MS / 1000 },
  };
  const transport = new PreviewTransport(options);
  // The inputs must be renewed before the transport syncs, because it reads them through
  // `getInputs` and would otherwise still see the arrangement from before an edit.
  const sync = () => {
    inputs = readPreviewInputs(editor.getState(), inputs);
    transport.sync();
  };
  editor.subscribe(sync);
  store.subscribe(sync);
  store.registerBeforePause(() => transport.stop());
  // `MediaPair.park` starts no seek while another is running, so the transport has to be asked
  // again once that has ended. Without this, the last of several quick seeks would be lost.
  for (const element of elements) element.addEventListener('seeked', sync);
  sync();

  const playhead = () => getSnapshotTimelineTime(store.getSnapshot(), inputs.maps.videoToTimelineTime);
  // `picture` is null while the visible element seeks or has no data, and `sound` is null while
  // its element is paused. The camera's clock is reported in any case.
  const observe = () => ({
    playhead: playhead(),
    card: transport.position?.card?.filler.id,
    picture: video.hasPicture ? { url: video.url, time: video.element.currentTime } : null,
    camera: camera.element.currentTime,
    sound: sound.element.paused ? null : { url: sound.url, time: sound.element.currentTime },
  });
  function run(ms: number) {
    return Array.from({ length: ms / FRAME_MS }, () => {
      // Clock and media move first, so that the transport finds the elements where they would be
      // when a frame is drawn. The observation comes last and shows the result of the step.
      nowMs += FRAME_MS;
      for (const element of elements) element.advance(FRAME_MS);
      transport.step();
      transport.syncResting();
      return observe();
    });
  }
  function playToEnd() {
    const frames: ReturnType<typeof observe>[] = [];
    createTransport(editor).jumpToStart();
    store.setIsPlaying(true);
    // Each round adds one frame, so the limit of 5000 ends the loop after 50 s of fake time if
    // playback never stops by itself.
    while (store.getSnapshot().isPlaying && frames.length < 5000) frames.push(...run(FRAME_MS));
    return frames;
  }
  // Lets the elements open their files and arrive at the start, so that a test begins with a
  // preview at rest.
  run(100);
  return { editor, store, transport, video, camera, sound, onStarted, onEnded, run, playToEnd, playhead };
}

/**
 * Equal neighbours are allowed, because the store hears of the position about 30 times a second
 * while a frame is observed 100 times a second.
 */
const isAscending = (values: number[]) => values.every((value, index) => index === 0 || value >= values[index - 1]!);

// Runs after failed tests too, so that a silenced console or fake timers don't leak into the next
// test.
afterEach(() => {
  vi.restoreAllMocks();
  vi.useRealTimers();
});

describe('playing to the end', () => {
  // Each arrangement stresses the change between elements in another way. Quick cuts leave the
  // standby element 0.2 s, or 20 steps, to reach the next clip, and the segment from 59 to 60 s
  // ends together with its file of 60 s.
  const arrangements: Record<string, { videoSegments: VideoSegment[]; fillerBlocks?: FillerBlock[] }> = {
    'a cut': { videoSegments: [segment(0, 2), segment(12, 14)] },
    'a split with another speed': { videoSegments: [segment(0, 2), segment(2, 6, { speed: 4 })] },
    'parts in another order': { videoSegments: [segment(0, 2, from(0, 20, 22)), segment(2, 4, from(0, 5, 7))] },
    'the same part twice': { videoSegments: [segment(0, 2, from(0, 5, 7)), segment(2, 4, from(0, 5, 7))] },
    'a second source and back': {
      videoSegments: [segment(0, 2, from(0, 0, 2)), segment(2, 3, from(1, 2, 3)), segment(3, 5, from(0, 9, 11))],
    },
    'cuts in quick succession': { videoSegments: [segment(0, 0.2), segment(5, 5.2), segment(9, 9.2), segment(20, 21)] },
    'a segment up to the end of its file': {
      videoSegments: [segment(0, 1, from(0, 59, 60)), segment(1, 2, from(0, 3, 4))],
    },
    'cards before, between and after': {
      videoSegments: [segment(0, 2), segment(2, 3), segment(12, 14)],
      fillerBlocks: [card(0, 1), card(1, 2), card(2, 2), card(3, 1.5)],
    },
  };

  test.each(Object.entries(arrangements))('%s', (_, { videoSegments, fillerBlocks = [] }) => {
    const { editor, onStarted, onEnded, playToEnd, playhead } = setUp({ videoSegments, fillerBlocks });
    const frames = playToEnd();
    const { effectiveDuration } = editor.getTimeMaps();

    // Without source fields, a segment plays the first file at its own video times, which the
    // defaults reproduce. The end is excluded, because the frame there is the first one that was
    // cut away.
    const isKept = ({ url, time }: { url: string | null; time: number }) =>
      videoSegments.some(
        ({ startTime, endTime, sourceIndex = 0, sourceStartTime = startTime, sourceEndTime = endTime }) =>
          url === ['first', 'second'][sourceIndex] && time >= sourceStartTime && time < sourceEndTime,
      );
    // Comparing the filtered frames with an empty list makes a failure print the frames that are
    // wrong. Frames without a picture pass here, but the comparison of durations below limits how
    // long playback can stall.
    expect(frames.filter(({ picture }) => picture && !isKept(picture))).toEqual([]);
    expect(frames.filter(({ sound }) => sound && !isKept(sound))).toEqual([]);
    expect(frames.filter(({ sound, card }) => sound && card)).toEqual([]);
    expect(isAscending(frames.map((frame) => frame.playhead))).toBe(true);
    expect(new Set(frames.flatMap((frame) => frame.card ?? [])).size).toBe(fillerBlocks.length);
    // Playback must not pause for seeks at the cuts.
    expect(Math.abs(frames.length * FRAME_MS - 1000 * effectiveDuration)).toBeLessThanOrEqual(2 * FRAME_MS);
    expect(playhead()).toBeCloseTo(effectiveDuration, 6);
    expect([onStarted.mock.calls.length, onEnded.mock.calls.length]).toEqual([1, 1]);
  });

  // The footage runs on at 1 s, so the elements that play the first segment can simply continue.
  // After 2000 ms the playhead is well inside the second one.
  test('a split that cuts nothing out needs no other element and no seek', () => {
    const { video, sound, store, run } = setUp({ videoSegments: [segment(0, 1), segment(1, 3)] });
    const [picture, voice] = [video.element, sound.element];
    store.setIsPlaying(true);
    run(2000);
    expect([video.element === picture, sound.element === voice]).toEqual([true, true]);
    expect([picture.seeks.length, voice.seeks.length]).toEqual([0, 0]);
  });

  test.each([[], ['copy']])('a split at the playhead does not stop the picture of the file %s', (...proxyUrls) => {
    const { editor, video, store, run, playhead } = setUp({ videoSegments: [segment(0, 3)] });
    editor.setView({ proxyUrls });
    store.setIsPlaying(true);
    run(1000);
    // Seeks made so far are the baseline, and the edit must add none on either element. With a
    // copy this is harder: beside the new cut, `getVideoTarget` moves the time by up to 1/60 s,
    // which must not become a seek.
    const seeks = video.elements.map((element) => element.seeks.length);
    const cut = playhead();
    editor.edit((document) => ({ ...document, videoSegments: [segment(0, cut), segment(cut, 3)] }));
    run(100);
    expect(video.elements.map((element) => element.seeks.length)).toEqual(seeks);
  });

  test('with a stalled standby element, the one that plays seeks across the cut', () => {
    const { video, playToEnd, playhead } = setUp({ videoSegments: [segment(0, 2), segment(12, 14)] });
    // The second element of a pair begins as the standby. As its seek never ends, `MediaPair`
    // doesn't swap to it, and the active element, which has the same file open, must seek over the
    // gap from 2 to 12 s.
    video.elements[1].seekMs = Infinity;
    const times = playToEnd().flatMap(({ picture }) => picture?.time ?? []);
    expect(times.filter((time) => time >= 2 && time < 12)).toEqual([]);
    expect(times.some((time) => time > 13)).toBe(true);
    expect(playhead()).toBe(4);
  });

  test('the position is reported about 30 times a second', () => {
    const { store, run } = setUp({ videoSegments: [segment(0, 5)] });
    store.setIsPlaying(true);
    // Subscribes after playback was switched on, so that this change isn't counted. Two seconds
    // are 200 steps but at most 60 reports.
    const onChange = vi.fn();
    store.subscribe(onChange);
    run(2000);
    expect(onChange.mock.calls.length).toBeGreaterThanOrEqual(50);
    expect(onChange.mock.calls.length).toBeLessThanOrEqual(60);
  });
});

describe('starting and stopping', () => {
  test.each([
    ['in a gap goes on at the next segment', 5, 12.5, true],
    ['after the last segment ends at once', 20, 14, false],
  ])('playing from %s', (_, start, time, isPlaying) => {
    const { store, run } = setUp({ videoSegments: [segment(0, 2), segment(12, 14)] });
    store.seekCurrentTime(start);
    store.setIsPlaying(true);
    // The 50 ms beyond half a second leave room for the seek before the start. From the gap at 5
    // s, playback goes to 12 s and then reaches about 12.5 s.
    run(550);
    expect(store.getSnapshot()).toMatchObject({ currentTime: expect.closeTo(time, 1), isPlaying });
  });

  test('a start waits for the media, but no longer than a quarter of a second', () => {
    const videoSegments = [segment(0, 9)];
    const { store, video, camera, onStarted, run } = setUp({
      videoSegments,
      cameraSegments: videoSegments.map(cameraOver),
    });
    // The camera never finishes its seek, so only the time limit can start playback. The video
    // still rests after 240 ms and plays at 250 ms. The argument `true` tells that the start was
    // held.
    camera.element.seekMs = Infinity;
    store.seekCurrentTime(3);
    store.setIsPlaying(true);
    run(240);
    expect(video.element.paused).toBe(true);
    run(10);
    expect(video.element.paused).toBe(false);
    expect(onStarted.mock.calls).toEqual([[true]]);
  });

  test('a pause reports the exact place, in the video and on a card, and playing goes on from there', () => {
    const { store, run, playhead } = setUp({
      videoSegments: [segment(0, 1), segment(1, 3)],
      fillerBlocks: [card(1, 2)],
    });
    // The first run ends at 0.47 s in the clip. The second ends at 1.47 s of the output, which is
    // 0.47 s into the card, while the video time stays at the boundary, 1 s. The rest of 500 ms
    // after each pause must not move the playhead.
    for (const [ms, expected] of [
      [470, 0.47],
      [1000, 1.47],
    ] as const) {
      store.setIsPlaying(true);
      run(ms);
      store.setIsPlaying(false);
      expect(playhead()).toBeCloseTo(expected, 2);
      run(500);
    }
    expect(store.getSnapshot()).toMatchObject({ isInFillerPeriod: true, currentTime: 1 });
    store.setIsPlaying(true);
    // From 1.47 s, 2.03 s lead to 3.5 s of the output. Less the card's 2 s, that is a video time
    // of 1.5 s.
    run(2030);
    expect(store.getSnapshot()).toMatchObject({ isInFillerPeriod: false, currentTime: expect.closeTo(1.5, 1) });
  });

  test.each([
    ['before the cards plays them', 0.999, true],
    ['after the cards does not', 1, false],
  ])('on the boundary of a slot, starting %s', (_, currentTime, isInFillerPeriod) => {
    // The card lies at 1 to 3 s of the output, so the outdated position of 2 s would be in its
    // middle in both cases. The video time has to decide instead: just before the boundary the
    // card is still to come, and at the boundary it is over.
    const { store, run } = setUp({ videoSegments: [segment(0, 1), segment(1, 3)], fillerBlocks: [card(1, 2)] });
    // `seekTimelinePos` is outdated, as after an edit of earlier footage.
    store.patch({ currentTime, seekTimelinePos: 2, isPlaying: true });
    run(300);
    expect(store.getSnapshot().isInFillerPeriod).toBe(isInFillerPeriod);
  });

  test('a seek backwards while playing is not undone by the old position', () => {
    const { store, run } = setUp({ videoSegments: [segment(0, 9)] });
    store.setIsPlaying(true);
    run(3000);
    // The transport still plays at 3 s when the store moves to 1 s, and the pause follows without
    // a step between. Stopping must not report the old 3 s over the new time.
    store.seekCurrentTime(1);
    store.setIsPlaying(false);
    run(100);
    expect(store.getSnapshot().currentTime).toBe(1);
  });

  test.each([
    ['goes on playing there', true, 0.5],
    ['pauses there', false, 0.2],
  ])('a seek out of a card that plays %s', (_, preservePlayback, time) => {
    const { editor, store, run } = setUp({ videoSegments: [segment(0, 1), segment(1, 3)], fillerBlocks: [card(1, 2)] });
    store.setIsPlaying(true);
    // 1 s of the clip and 0.5 s of the card have played by now. If playing goes on from 0.2 s, the
    // next 340 ms lead to 0.54 s at most, which is within the tolerance of 0.05 s around 0.5 s.
    run(1500);
    createTransport(editor).seek(0.2, { preservePlayback });
    run(340);
    expect(store.getSnapshot()).toMatchObject({ isInFillerPeriod: false, currentTime: expect.closeTo(time, 1) });
  });

  test('deleting the segment that plays goes on at the next one', () => {
    const { editor, store, run } = setUp({ videoSegments: [segment(0, 5), segment(5, 9)] });
    store.setIsPlaying(true);
    run(1000);
    editor.edit((document) => ({ ...document, videoSegments: document.videoSegments.slice(1) }));
    expect(run(530).at(-1)?.picture?.time).toBeCloseTo(5.5, 1);
  });

  test('a file that fails stops the playing, and the log hides the token of its address', () => {
    const warn = vi.spyOn(console, 'warn').mockImplementation(() => {});
    const videoSources = ['http://127.0.0.1/media?token=secret&path=a.mp4'];
    const { store, video, onEnded, run } = setUp({ videoSegments: [segment(0, 9)], videoSources });
    store.setIsPlaying(true);
    video.element.fail('gone');
    run(20);
    expect(store.getSnapshot().isPlaying).toBe(false);
    expect(onEnded).not.toHaveBeenCalled();
    expect(warn.mock.calls[0]?.[0]).toMatch(
      /^\[preview] primary video failed to load\. code=4 message=gone .*path=a\.mp4/,
    );
    expect(warn.mock.calls[0]?.[0]).not.toContain('secret');
    // Starting again must give the failed file another try. Otherwise the playhead would stay near
    // 0 s and not pass 0.9 s.
    store.setIsPlaying(true);
    expect(run(1000).at(-1)?.playhead).toBeGreaterThan(0.9);
  });
});

test('a move of the paused playhead tries a failed file again, and nothing else does', () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  const { editor, video, run } = setUp({ videoSegments: [segment(0, 10)] });
  const transport = createTransport(editor);
  video.element.fail('a lost connection');
  // An edit that doesn't concern the media also syncs the transport, and the error must survive
  // that. If every sync tried the file again, a broken file would be loaded over and over.
  editor.edit((document) => ({ ...document, projectName: 'Walk' }));
  run(100);
  expect(video.element.error).not.toBeNull();
  transport.seek(4);
  run(100);
  expect([video.element.error, video.hasPicture, video.element.currentTime]).toEqual([
    null,
    true,
    expect.closeTo(4, 3),
  ]);
});

test('playing goes on from the source when its proxy is gone', () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  const { editor, store, video, run } = setUp({ videoSegments: [segment(0, 9)] });
  editor.setView({ proxyUrls: ['proxy'] });
  // Without a proxy in the list, `getVideoTarget` falls back to the recorded file, so the failure
  // of one file leads to the other. The tolerance of half a second below leaves time for the new
  // file to open.
  video.onError = (url) => editor.setView({ proxyUrls: url === 'proxy' ? [] : ['proxy'] });
  run(100);
  store.setIsPlaying(true);
  run(1000);
  video.element.fail('gone');
  const { playhead, picture } = run(1000).at(-1)!;
  expect(picture?.url).toBe('first');
  expect(playhead).toBeCloseTo(2, 0);
});

describe('while paused', () => {
  test('picture and camera are sought between two ticks of their clocks, where a seek is never left out', () => {
    const videoSegments = [segment(0, 9)];
    const { store, video, camera, run } = setUp({ videoSegments, cameraSegments: videoSegments.map(cameraOver) });
    store.setIsPlaying(true);
    run(1000);
    store.setIsPlaying(false);
    for (const { element } of [video, camera]) {
      // A tick is 0.1 ms, so there are 10,000 in a second. `INTO_FRAME_SECONDS` is 1.5 ticks,
      // which puts a seek halfway between two of them.
      const ticks = element.seeks.at(-1)! * 10_000;
      expect(ticks - Math.floor(ticks)).toBeCloseTo(0.5, 1);
    }
  });

  test('of quick seeks the first and the last are made', () => {
    const { store, video, run } = setUp({ videoSegments: [segment(0, 9)] });
    // The seek to 1 s starts at once. While it runs, `park` begins no other, so 2 s is skipped.
    // When it ends, the `seeked` listener syncs again and finds 3 s as the latest place.
    for (const time of [1, 2, 3]) store.seekCurrentTime(time);
    run(100);
    expect(video.element.seeks.map(Math.round)).toEqual([1, 3]);
  });

  test.each([
    ['the end of a segment shows its last frame', { currentTime: 2 }, 'first', 1.999],
    ['the boundary of two segments shows the later one', { currentTime: 14 }, 'second', 30],
    ['a card enters over the frame before it', { isInFillerPeriod: true, seekTimelinePos: 2.2 }, 'first', 1.999],
    ['a card leaves over the frame after it', { isInFillerPeriod: true, seekTimelinePos: 3.6 }, 'first', 12],
  ])('%s', (_, place, url, time) => {
    // The card covers 2 to 4 s of the output. At 2.2 s the clip before it still shows its last
    // picture, 1 ms before its end. At 3.6 s only 0.4 s are left, which is within the fade, so the
    // next clip shows its first picture, at 12 s. The video time 14 s belongs to two segments, and
    // the later one wins, which plays the second file from 30 s.
    const videoSegments = [segment(0, 2), segment(12, 14), segment(14, 16, from(1, 30, 32))];
    const { store, run } = setUp({ videoSegments, fillerBlocks: [card(1, 2)] });
    store.patch(place);
    expect(run(100).at(-1)?.picture).toEqual({ url, time: expect.closeTo(time, 3) });
  });

  test('a proxy shows moving pictures, and the recorded video the one that rests, also below the pointer', () => {
    const { editor, store, sound, run } = setUp({ videoSegments: [segment(0, 9)] });
    // The pointer is at 4 s while the playhead stays at 0 s. The picture follows the pointer at
    // rest, first from the proxy and then from the recorded file. Once playing starts, it comes
    // from the playhead again.
    editor.setView({ hoverPreview: { previewTime: 4, isInFillerPeriod: false, timelinePos: 4 }, proxyUrls: ['proxy'] });
    const frames = run(100);
    expect([...new Set(frames.flatMap(({ picture }) => picture?.url ?? []))]).toEqual(['proxy', 'first']);
    expect(frames.at(-1)).toMatchObject({ playhead: 0, picture: { time: expect.closeTo(4, 3) } });
    store.setIsPlaying(true);
    expect(run(530).at(-1)?.picture).toEqual({ url: 'proxy', time: expect.closeTo(0.5, 1) });
    expect(sound.url).toBe('first');
  });
});

test.each(['recorded', 'played'])('a late picture catches up without a seek while a voiceover is %s', (what) => {
  const clip = { id: 'take', startTime: 0, endTime: 9 };
  const isPlayed = what === 'played';
  const { editor, store, video, run, playhead } = setUp({
    videoSegments: [segment(0, 60, { speed: 2 })],
    voiceoverSegments: isPlayed ? [{ ...clip, audioUrl: 'voice' }] : [],
  });
  if (!isPlayed) editor.setView({ voiceover: { phase: 'recording', clip } });
  store.setIsPlaying(true);
  run(1000);
  const seeks = video.element.seeks.length;
  // At double speed, 0.3 s of footage are 0.15 s of the output. The picture must make this up by a
  // higher rate alone, and afterwards the rate must be back at exactly 2.
  video.element.slip(-0.3);
  run(5000);
  expect(playhead()).toBeCloseTo(6, 1);
  expect(video.element.seeks).toHaveLength(seeks);
  expect(video.element.playbackRate).toBe(2);

  // A played voiceover waits for a longer stop, but a microphone never does.
  video.element.slip(-2);
  // The runs add up to 26 s, which the playhead reaches only if the timeline never waited for the
  // picture. With a played voiceover it has to be more than half a second behind.
  run(20_000);
  expect(26 - playhead() > 0.5).toBe(isPlayed);
});

test('a late picture also catches up with a voiceover after an undo has brought earlier footage back', () => {
  const { editor, store, video, run, playhead } = setUp({
    videoSegments: [segment(0, 1), segment(5, 60)],
    voiceoverSegments: [{ id: 'take', startTime: 0, endTime: 30, audioUrl: 'voice' }],
  });
  store.setIsPlaying(true);
  run(2000);
  // After 2 s the playhead is at the video time 6 s. The edit restores the 4 s from 1 to 5 s, so
  // the same picture now belongs to 6 s of the output. `before` is therefore read only after the
  // change has settled.
  editor.edit((document) => ({ ...document, videoSegments: [segment(0, 5), segment(5, 60)] }));
  run(1000);
  const before = playhead();
  video.element.slip(-0.2);
  run(8000);
  expect(playhead()).toBeCloseTo(before + 8, 1);
});

describe('sound', () => {
  test('stays where it is while the playhead is dragged, and is with the picture once that rests', () => {
    const { store, video, sound, run } = setUp({ videoSegments: [segment(0, 9)] });
    const timesOf = () => [video, sound].map(({ element }) => Math.round(element.currentTime));
    store.seekCurrentTime(5);
    // Right after the seek the picture is already sent to 5 s, while the sound is left at 0 s
    // until the playhead rests.
    expect(timesOf()).toEqual([5, 0]);
    run(100);
    expect(timesOf()).toEqual([5, 5]);
  });

  const videoSegments = [segment(0, 10), segment(20, 22)];

  // The fade lasts 3 s and ends with the clip at 10 s, so at 8.5 s half of the volume is left. A
  // volume of 40 is 0.4 on the element. With a delay of 0.5 s, the sound at 1 s is the one
  // recorded at 0.5 s.
  test.each([
    ['fades to its end volume', { fadeOutEnabled: true, endVolume: 0, fadeDuration: 3 }, 8500, 0.5, 8.5],
    ['has its own volume', { volume: 40 }, 1000, 0.4, 1],
    ['comes late by its delay', { audioDelay: 0.5 }, 1000, 1, 0.5],
  ])('%s', (_, settings, ms, volume, time) => {
    const videoAudioSegmentSettingsById = { 'segment 0': { ...DEFAULT_AUDIO_SETTINGS, ...settings } };
    const { store, sound, run } = setUp({ videoSegments, videoAudioSegmentSettingsById });
    store.setIsPlaying(true);
    expect(run(ms).at(-1)?.sound?.time).toBeCloseTo(time, 1);
    expect(sound.element.volume).toBeCloseTo(volume, 2);
  });

  test('that fades at the end keeps its volume until the last clip', () => {
    const fade = { ...DEFAULT_AUDIO_SETTINGS, fadeOutEnabled: true, fadeDuration: 1 };
    const videoAudioSegmentSettingsById = { 'segment 0': fade, 'segment 20': fade };
    const { store, sound, run } = setUp({ videoSegments, videoAudioSegmentSettingsById });
    store.setIsPlaying(true);
    // At 9.5 s a fade at the end of the first clip would be halfway, yet the volume must be full.
    // The output ends at 12 s, so at 11.5 s the last clip is in the middle of its fade of 1 s.
    run(9500);
    expect(sound.element.volume).toBe(1);
    run(2000);
    expect(sound.element.volume).toBeCloseTo(0.5, 1);
  });

  // Each pair gives an output time and the time in the file from which the sound runs on, and NaN
  // stands for silence. With the card at 2 to 3 s, the first clip is heard until 2.5 s, into the
  // card, and the second begins at 3.5 s.
  test.each<[string, VideoSegment[], FillerBlock[], [from: number, to: number][]]>([
    ['a split', [segment(0, 2), segment(2, 4)], [], [[0.5, 0]]],
    [
      'a cut',
      [segment(0, 2), segment(12, 14)],
      [],
      [
        [0.5, 0],
        [2.5, 12],
      ],
    ],
    [
      'short clips',
      [segment(0, 2), segment(12, 12.3), segment(20, 23)],
      [],
      [
        [0.5, 0],
        [2.5, 12],
        [2.8, 20],
      ],
    ],
    [
      'a title card',
      [segment(0, 2), segment(2, 4)],
      [card(1, 1)],
      [
        [0.5, 0],
        [2.5, NaN],
        [3.5, 2],
      ],
    ],
  ])('that is delayed is heard to its end at %s', (_, segments, fillerBlocks, expected) => {
    const audioTrackSettings = { ...DEFAULT_AUDIO_SETTINGS, audioDelay: 0.5 };
    const { playToEnd } = setUp({ videoSegments: segments, fillerBlocks, audioTrackSettings });
    const wrong = playToEnd()
      .slice(0, -1)
      .filter(({ playhead, sound }) => {
        // Before the first pair, the default NaN demands silence, because the delay has not passed
        // yet.
        const [from, start] = expected.findLast((part) => part[0] <= playhead) ?? [0, Number.NaN];
        // Ignores the moments around a change between two sounds, because reports are a few frames apart.
        if (expected.some((part) => Math.abs(part[0] - playhead) < 0.05)) return false;
        return Number.isNaN(start) ? sound : !sound || Math.abs(sound.time - (start + playhead - from)) > 0.05;
      });
    expect(wrong).toEqual([]);
  });

  test('that begins late catches up without seeks', () => {
    const { store, video, sound, run } = setUp({ videoSegments });
    store.setIsPlaying(true);
    run(500);
    const seeks = sound.element.seeks.length;
    // A rate of 1.05 gains 0.05 s each second, so 0.25 s would take about five of the six seconds.
    // Then the rate must be normal again.
    sound.element.slip(-0.25);
    run(6000);
    expect(sound.element.seeks).toHaveLength(seeks);
    expect(Math.abs(sound.element.currentTime - video.element.currentTime)).toBeLessThan(0.05);
    expect(sound.element.playbackRate).toBe(1);
  });

  test('is muted at the end of a clip though the next step comes late', () => {
    vi.useFakeTimers();
    const { store, sound, run } = setUp({ videoSegments });
    store.setIsPlaying(true);
    run(9950);
    const left = 10 - sound.element.currentTime;
    // Only the timers move here and the transport makes no step, as when a frame comes late. With
    // 50 ms left in the clip, 20 ms pass first and the sound is still on. Another 10 ms reach the
    // moment that lies the sound latency of 20 ms before the end, where it must be muted.
    vi.advanceTimersByTime(1000 * left - SOUND_LATENCY_MS - 10);
    expect(sound.element.volume).toBe(1);
    vi.advanceTimersByTime(10);
    expect(sound.element.volume).toBe(0);
    run(500);
    expect(sound.element.volume).toBe(1);
  });

  test('that has run ahead of the picture stops at the cut', () => {
    const { store, sound, run } = setUp({ videoSegments });
    store.setIsPlaying(true);
    run(9000);
    // The sound would reach 10 s while the picture still has 0.15 s to go, and play footage that
    // was cut away. After the cut it must be in step again: 10.5 s of the output are 20.5 s in the
    // file.
    sound.element.slip(0.15);
    const times = run(1500).flatMap((frame) => frame.sound?.time ?? []);
    expect(times.filter((time) => time >= 10 && time < 20)).toEqual([]);
    expect(times.at(-1)).toBeCloseTo(20.5, 1);
  });

  test('is silent in a muted segment, and on time in the one after it', () => {
    const { playToEnd } = setUp({ videoSegments, removedVideoAudioSegmentIds: ['segment 0'] });
    const heard = playToEnd().filter(({ sound }) => sound);
    // The second clip lasts 2 s, which are 200 steps, so the sound must be there from its first
    // step to its last.
    expect(heard).toHaveLength(200);
    expect(heard.every(({ sound, picture }) => Math.abs(sound!.time - picture!.time) < 0.01)).toBe(true);
  });
});

describe('the camera', () => {
  const videoSegments = [segment(0, 2), segment(12, 16, { speed: 2 })];
  const pieces = { videoSegments, cameraSegments: videoSegments.map(cameraOver) };

  test('stays with the screen across a cut, a card and a change of speed', () => {
    for (const fillerBlocks of [[], [card(1, 2)]]) {
      const frames = setUp({ ...pieces, fillerBlocks }).playToEnd();
      expect(frames.filter(({ picture, camera }) => picture && Math.abs(picture.time - camera) > 0.03)).toEqual([]);
    }
  });

  test('waits without a seek for a screen video that has fallen behind', () => {
    const { store, camera, run } = setUp(pieces);
    store.setIsPlaying(true);
    run(300);
    camera.element.slip(0.3);
    // The camera may neither pause nor seek, so it has to wait by running slowly. At 1/16, the
    // lowest rate that `MediaPair.play` sets, it falls back by about 0.33 s in 350 ms, enough for
    // the lead of 0.3 s.
    const { picture, camera: time } = run(350).at(-1)!;
    expect(Math.abs(time - picture!.time)).toBeLessThan(0.03);
    expect([camera.element.paused, camera.element.seeks.length]).toEqual([false, 0]);
  });

  // A drift of 0.02 s is left alone. One of 0.04 s changes the rate by 0.02 in the direction that
  // closes it, and one of 0.15 s by no more than 0.05. A drift of 0.6 s is too long to catch up,
  // so the camera seeks.
  test.each([
    [-0.02, 1, 0],
    [-0.04, 1.02, 0],
    [0.04, 0.98, 0],
    [-0.15, 1.05, 0],
    [-0.6, 1, 1],
  ])('%d s off, it runs at %d after %d seeks', (drift, rate, seeks) => {
    const { store, camera, run } = setUp(pieces);
    store.setIsPlaying(true);
    run(300);
    camera.element.seeks.length = 0;
    camera.element.slip(drift);
    run(10);
    expect([camera.element.playbackRate, camera.element.seeks.length]).toEqual([expect.closeTo(rate, 3), seeks]);
  });
});

test.each([
  [60, 60],
  [120, 60],
  [144, 60],
  [30, 30],
])('on a display of %d Hz, %d frames are drawn a second', (hertz, expected) => {
  const isDue = createFramePacer();
  // At 144 Hz the frames come every 6.9 ms. The one at 6.9 ms is too early, and the one at 13.9 ms
  // is drawn and takes the slot of 16.7 ms. The next one drawn is at 34.7 ms, so the slots keep
  // the average at 60 although the gaps vary.
  const drawn = Array.from({ length: hertz }, (_, index) => (1000 * index) / hertz).filter(isDue);
  expect(Math.abs(drawn.length - expected)).toBeLessThanOrEqual(1);
});

describe('at the end of a clip that a title card follows, playhead and picture are on the clip and the card plays next', () => {
  const trimTo = (endTime: number, { segments }: EditorActions) => segments.update('segment 0', { endTime });
  // Three ways to bring the playhead to the new end of the clip at 3 s. In the first, the footage
  // under it disappears, in the second it is already there when the clip is trimmed, and in the
  // third it moves there afterwards.
  const ways: Record<string, (actions: EditorActions) => unknown> = {
    'after the footage under the playhead was trimmed away': (actions) => {
      actions.transport.seek(3.5);
      trimTo(3, actions);
    },
    'after its edge was dragged': (actions) => {
      actions.transport.seekFromTimeline(3, { allowSegmentTrimRange: { startTime: 0, endTime: 5 } });
      trimTo(3, actions);
    },
    'after a seek': (actions) => {
      trimTo(3, actions);
      actions.transport.seek(3);
    },
  };
  // The card has the index 1, so it lies between two clips in the first case and is the last thing
  // in the video in the second.
  const following = { 'in front of another clip': [segment(5, 10)], 'at the end of the video': [] };

  test.each(Object.keys(ways).flatMap((way) => Object.keys(following).map((place) => [way, place])))(
    '%s %s',
    (way, place) => {
      const videoSegments = [segment(0, 5), ...following[place as keyof typeof following]];
      const { editor, video, run, playhead } = setUp({ videoSegments, fillerBlocks: [card(1, 2)] });
      const actions = getActions(editor);
      actions.transport.followEdits();
      ways[way]!(actions);
      run(100);
      expect([playhead(), video.element.currentTime]).toEqual([expect.closeTo(3, 2), expect.closeTo(3, 2)]);

      actions.transport.togglePlay();
      const frames = run(1000);
      // A frame without a card would add `undefined` to the set, so the card must be there from
      // the first step on. It begins at 3 s of the output, which puts the playhead at 4 s after
      // one second.
      expect(new Set(frames.map((frame) => frame.card))).toEqual(new Set(['card 1']));
      expect(playhead()).toBeCloseTo(4, 1);
    },
  );
});
