/*
 * Plays an edited project to its end and judges the picture and sound that come out. The videos
 * carry frame numbers and the sound carries tones that tell source and time, so what is seen and
 * heard can be traced back to an entry of `PARTS`. A script in the page samples the preview while
 * a listener records, and both must start before playback. The samples are then checked for
 * cut-away footage, wrong order and drift between screen and camera, with allowances for a busy
 * machine.
 */
import assert from 'node:assert/strict';
import path from 'node:path';
import type { Rectangle } from '../../src/contracts/base/geometry';
import { DEFAULT_CAMERA_SETTINGS } from '../../src/contracts/capture/camera-bubble';
import { until } from '../../stand-ins/desktop/remote/deadline';
import type { RemoteWindow } from '../../stand-ins/desktop/remote/remote-window';
import {
  type FrameNumber,
  makeNumberedVideo,
  readCells,
  type Sound,
  TONE_STEP_SECONDS,
  toneAt,
} from '../support/numbered-video';
import { openEditor, recordingPath } from '../support/open-editor';
import { DEFAULT_VIDEO_PLACE, PREVIEW_CANVAS, shownFrame, untilFrameShows } from '../support/preview';
import { scenario } from '../support/scenario';
import { writeProject } from '../support/write-project';

const FPS = 30;
/**
 * Leaves 32 pixels to the right and bottom edges of a 1920 by 1080 picture, since 1408 + 480 =
 * 1888 and 778 + 270 = 1048. As fractions, the values fit other preview sizes, too.
 */
const CAMERA_PLACE: Rectangle = { x: 1408 / 1920, y: 778 / 1080, width: 480 / 1920, height: 270 / 1080 };
/** Minimum share of matching frames. On a busy machine, either decoder is sometimes late. */
const LEAST_CLOSE_SHARE = 0.85;
/** Longest normal time between animation frames. Longer ones are caused by the machine's load. */
const STALL_MS = 100;
const LISTENING_STEP_SECONDS = 0.05;

/** Parts of the edited video in playing order, with a title card before the second source. */
const PARTS = [
  { source: 0, from: 0, to: 1.2 },
  { source: 0, from: 4, to: 5.2 },
  { source: 0, from: 5.2, to: 7.7, speed: 2 },
  { source: 1, from: 2, to: 3.2 },
  { source: 0, from: 10, to: 11.2, isMuted: true },
  { source: 0, from: 2.5, to: 3.7 },
];
/**
 * Counts from 0, so the card plays between parts 2 and 3.
 */
const CARD_SLOT = 3;

/**
 * Lines up the clips by their length in the source, regardless of speed and the card. Part 2 lasts
 * from 2.4 to 4.9, although it plays in 1.25 seconds, and part 3 starts at 4.9.
 */
const videoSegments = PARTS.map(({ source, from, to, speed = 1 }, index) => {
  const startTime = PARTS.slice(0, index).reduce((sum, part) => sum + part.to - part.from, 0);
  const ofSource = { sourceIndex: source, sourceStartTime: from, sourceEndTime: to };
  return { id: `part-${index}`, startTime, endTime: startTime + to - from, speed, ...ofSource };
});

/** Each clip shows camera frames with the same numbers as the screen's. */
const cameraSegments = videoSegments.map(({ id, startTime, endTime, sourceStartTime }) => ({
  id: `camera-${id}`,
  startTime,
  endTime,
  videoUrl: 'camera.mp4',
  recordingStartTime: sourceStartTime,
  originalStartTime: startTime,
  originalEndTime: endTime,
}));

/**
 * Gives -1 for footage that was cut away. The end is exclusive: where parts 1 and 2 meet, frame
 * 155 belongs to part 1 and frame 156 (5.2 * 30) to part 2.
 */
const partOf = ({ source, frame }: FrameNumber) =>
  PARTS.findIndex(
    (part) => part.source === source && frame >= Math.round(part.from * FPS) && frame < Math.round(part.to * FPS),
  );

/**
 * Records for each animation frame the frame numbers that the screen video and the camera show, and the colour of a
 * corner.
 */
const watchFrames = (editor: RemoteWindow) =>
  editor.evaluate(`{
    const canvas = document.querySelector('${PREVIEW_CANVAS}');
    const cells = new OffscreenCanvas(16, 5).getContext('2d', { willReadFrequently: true });
    cells.imageSmoothingEnabled = false;
    window.watched = [];
    (function watch() {
      for (const [index, { x, y, width, height }] of ${JSON.stringify([DEFAULT_VIDEO_PLACE, CAMERA_PLACE])}.entries()) {
        const [w, h] = [canvas.width, canvas.height];
        cells.drawImage(canvas, x * w, (y + 0.4 * height) * h, width * w, 0.2 * height * h, 0, 2 * index, 16, 2);
      }
      cells.drawImage(canvas, 4, 4, 1, 1, 0, 4, 1, 1);
      const greens = [...cells.getImageData(0, 0, 16, 5).data.filter((_, at) => at % 4 === 1)];
      watched.push({ greens, atMs: performance.now() });
      requestAnimationFrame(watch);
    })();
  }`);

async function readWatchedFrames(editor: RemoteWindow) {
  // The samples cover a strip from 0.4 to 0.6 of a video's height. Measured in such strips, the
  // whole video begins 0.4 / 0.2 = 2 above the strip and is 1 / 0.2 = 5 tall.
  const twoRows = { x: 0, y: -2, width: 1, height: 5 };
  const watched = (await editor.evaluate('watched')) as { greens: number[]; atMs: number }[];
  // Each video takes 16 * 2 = 32 values, the screen from 0 and the camera from 32. Value 64 is the
  // corner, which the card paints green.
  return watched.map(({ greens, atMs }, index) => {
    const [screen, camera] = [0, 32].map((at) => readCells(Uint8Array.from(greens.slice(at, at + 32)), 16, 2, twoRows));
    return { screen, camera, isCard: greens[64]! > 200, waitedMs: atMs - (watched[index - 1]?.atMs ?? atMs) };
  });
}

/**
 * Returns for each moment of the sound the part that it belongs to, or -1 if that part was cut out. Silence is skipped.
 */
function listHeardParts(sound: Sound): number[] {
  const count = sound.samples.length / sound.sampleRate / LISTENING_STEP_SECONDS;
  // A tone lasts for `TONE_STEP_SECONDS`, so it belongs to a part as soon as the two overlap, even
  // if the cut falls within the tone.
  return Array.from({ length: count }, (_, index) => toneAt(sound, index * LISTENING_STEP_SECONDS)).flatMap((tone) =>
    tone && tone.amplitude > 0.2
      ? PARTS.findIndex(
          ({ source, from, to }) =>
            source === tone.source && tone.sourceSeconds + TONE_STEP_SECONDS > from && tone.sourceSeconds < to,
        )
      : [],
  );
}

/**
 * Shortens [0, 0, 1, 1, 0] to [0, 1, 0], so a return to an earlier part stays visible.
 */
const withoutRepeats = <Value>(values: Value[]) => values.filter((value, index) => value !== values[index - 1]);

/** A person plays an edited recording completely, and then pauses in the middle. */
await scenario('preview-playback', async (machine) => {
  const makeVideo = (name: string, source: number, seconds: number) =>
    makeNumberedVideo(recordingPath(machine, name), { seconds, source, width: 640, height: 360, hasSound: source < 2 });
  const [lumarek, first, second, camera] = await Promise.all([
    machine.start(),
    makeVideo('first.mp4', 0, 12),
    makeVideo('second.mp4', 1, 4),
    makeVideo('camera.mp4', 2, 12),
  ]);
  // Has the proportions of `CAMERA_PLACE`, 480 by 270, where the camera's frame numbers are read.
  const cameraSettings = { ...DEFAULT_CAMERA_SETTINGS, shape: '16:9' } as const;
  const projectDir = writeProject(
    path.join(machine.home, 'Edited.lumarek'),
    { sources: [first, second], camera },
    {
      videoSegments,
      fillerBlocks: [
        { id: 'card', sequenceIndex: CARD_SLOT, duration: 1.5, animationDuration: 0.3, backgroundColor: '#00FF00' },
      ],
      cameraSegments,
      cameraSettingsById: Object.fromEntries(cameraSegments.map(({ id }) => [id, cameraSettings])),
      hasRecordedAudio: true,
      audioTrackEnabled: true,
      removedVideoAudioSegmentIds: videoSegments.filter((_, index) => PARTS[index]!.isMuted).map(({ id }) => id),
    },
  );
  const editor = await openEditor(lumarek, { projectDir });
  await untilFrameShows(editor, { frame: 0 });
  await untilFrameShows(editor, { source: 2, frame: 0 }, CAMERA_PLACE);
  machine.keep('opened.png', await editor.picture());

  const listener = await machine.listen();
  await watchFrames(editor);
  await editor.click({ role: 'button', name: 'Play' });
  // Without this wait, the Play button from before the click could pass for the end of playback in
  // the next one.
  await editor.waitFor({ role: 'button', name: 'Pause' });
  // Playback takes 8.75 seconds: five parts of 1.2, one of 2.5 at double speed, and 1.5 for the
  // card.
  await until('the end', async () => (await editor.count({ role: 'button', name: 'Play' })) || undefined, 30_000);
  const frames = await readWatchedFrames(editor);
  const heard = listHeardParts(listener.stop());
  await untilFrameShows(editor, { frame: PARTS.at(-1)!.to * FPS - 1 });
  machine.keep('watched.json', JSON.stringify({ frames, heard }));

  const screens = frames.flatMap(({ screen }) => screen ?? []);
  assert.deepEqual(
    screens.filter((screen) => partOf(screen) < 0),
    [],
    'frames that were cut away',
  );
  // Forms a number that grows in playing order even where the source jumps back: frame 335 of part
  // 4 gives 4335, and frame 75 of part 5 gives 5075. Frame numbers stay below 1000, because the
  // sources last at most 12 seconds.
  const places = screens.map((screen) => 1000 * partOf(screen) + screen.frame);
  assert.deepEqual(
    places,
    places.toSorted((a, b) => a - b),
    'the picture ran backwards',
  );
  const seen = frames.flatMap(({ screen, isCard }): (string | number)[] =>
    isCard ? ['card'] : screen ? [partOf(screen)] : [],
  );
  assert.deepEqual(withoutRepeats(seen), [0, 1, 2, 'card', 3, 4, 5]);

  // Part 4 is missing because it is muted.
  assert.deepEqual(withoutRepeats(heard.filter((part) => part >= 0)), [0, 1, 2, 3, 5]);
  // Allows sound that was cut away while a busy machine delayed the page, because the page itself switches at each cut.
  const stalledMs = frames.reduce((sum, { waitedMs }) => sum + (waitedMs > STALL_MS ? waitedMs : 0), 0);
  const cutAwayMs = 1000 * LISTENING_STEP_SECONDS * heard.filter((part) => part < 0).length;
  // Without stalls, no such moment is allowed. A stall of 120 ms allows two moments of 50 ms each.
  assert.ok(cutAwayMs <= Math.min(stalledMs, 1000), `${cutAwayMs} ms of sound that was cut away`);

  assert.ok(frames.filter(({ screen, camera }) => screen && camera).length > screens.length / 2, 'no camera bubble');
  // The same delay spans twice as many frames at double speed, so 4 frames apart in part 2 count
  // as 2. Samples after a stall are left out.
  const gaps = frames.flatMap(({ screen, camera, waitedMs }) =>
    screen && camera && waitedMs <= STALL_MS
      ? Math.abs(screen.frame - camera.frame) / (PARTS[partOf(screen)]!.speed ?? 1)
      : [],
  );
  // Without a single gap to judge, the share is NaN and the assertion fails.
  const closeShare = gaps.filter((gap) => gap <= 2).length / gaps.length;
  assert.ok(closeShare >= LEAST_CLOSE_SHARE, `the camera was this many frames off: ${gaps}`);

  await editor.press('Space');
  await until('the first cut', async () => {
    const shown = await shownFrame(editor);
    return (shown && partOf(shown) > 0) || undefined;
  });
  await editor.press('Space');
  await editor.waitFor({ role: 'button', name: 'Play' });
  // Playback may be two frames off, but at rest both numbers must become equal.
  await until('screen and camera to rest on the same frame', async () => {
    const [screen, bubble] = [await shownFrame(editor), await shownFrame(editor, CAMERA_PLACE)];
    return screen?.frame === bubble?.frame || undefined;
  });
});
