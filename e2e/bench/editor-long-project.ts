/*
 * Measures whether edits and drags in an hour-long project fit into one frame of processor time.
 * It fills an open editor with segments, zooms and captions, then performs each kind of change
 * many times. Every duration is the difference between two workMs readings, taken after the page
 * has drawn, and each series is reduced to its 95th percentile in frames. The drags must run
 * before the edits, because they recognise their result by the length of the undo history.
 */
import { setTimeout as wait } from 'node:timers/promises';
import { until } from '../../stand-ins/desktop/remote/deadline';
import { report } from '../support/bench';
import { EDITOR_ROOT } from '../support/editor-handle';
import { makeLongRecording } from '../support/long-recording';
import { Machine } from '../support/machine';
import { openEditor } from '../support/open-editor';
import { NEXT_FRAMES } from '../support/page-work';
import { shownFrame } from '../support/preview';

/**
 * A ratio of 1 in the report stands for this much processor time, about 16.7 ms.
 */
const FRAME_MS = 1000 / 60;
/**
 * FILL_PROJECT depends on this length: its last cut is at 400 + 200 × 16 = 3600 and its captions
 * start every 7.2 seconds, 500 × 7.2 = 3600. A shorter recording would leave blocks beyond its
 * end.
 */
const SECONDS = 3600;
/**
 * Must stay below 200, because each trim takes the segment with the number of the edit, and
 * Array.with throws for an index beyond the list.
 */
const EDITS = 180;
const DRAGS = 5;
const MOVES = 60;
const QUIET_MS = 500;

/** Fills the project with 200 segments, 100 zooms and a transcript of 500 sentences, each with its own caption. */
const FILL_PROJECT = `({ editor, session }) => {
  const list = (length, make) => Array.from({ length }, (_, index) => make(index));
  // The first segment and zoom are long, so that they can be dragged without enlarging the timeline.
  const cut = (index) => (index === 0 ? 0 : 400 + index * 16);
  const videoSegments = list(200, (index) => ({
    id: 'segment-' + index, startTime: cut(index), endTime: cut(index + 1), speed: 1,
    splitBoundaryLeft: 'cut-' + index, splitBoundaryRight: 'cut-' + (index + 1),
  }));
  const zoomPoints = list(100, (index) => ({
    id: 'zoom-' + index, startTime: cut(index * 2) + 4, endTime: cut(index * 2) + (index === 0 ? 200 : 14),
    zoomLevel: 1.5, mode: 'auto', centerX: 0.5, centerY: 0.5,
  }));
  const at = (start, end) => ({ start, end, anchor: { sourceIndex: 0, start, end } });
  const segments = list(500, (index) => {
    const start = index * 7.2 + 0.5;
    const words = ['Here', 'we', 'go.'].map((text, place) => ({ id: index + '.' + place, text, ...at(start + place, start + place + 1) }));
    return { id: 'sentence-' + index, text: 'Here we go.', words, ...at(start, start + 3) };
  });
  const transcriptData = { language: 'en', duration: ${SECONDS}, segments };
  editor.edit((project) => ({ ...project, videoSegments, zoomPoints, transcriptData, showSubtitles: true }));
  session.history.restart();
}`;

const machine = await Machine.open('bench-editor-long-project');
const recording = await makeLongRecording(machine, SECONDS / 60);

const lumarek = await machine.start();
const { desktop } = lumarek;
const dock = await lumarek.window('/dock');
await dock.waitUntilShown();
// Turns optimised playback off, because slow seeks would start creating a proxy video during the measurement.
await dock.request('updateAppPreferences', { optimizedPlaybackEnabled: false });
const editor = await openEditor(lumarek, recording);
await until('the first frame', async () => (await shownFrame(editor)) ?? undefined, 60_000);
await editor.evaluate(`(${FILL_PROJECT})(${EDITOR_ROOT})`);
// The captions come from the new transcript, so their presence shows that the page has drawn the
// filled project.
await until('the captions', async () => (await editor.count({ css: 'img[src$="subtitles.svg"]' })) || undefined);

/**
 * Sends debugging commands to the page, to measure its processor time. Unlike elapsed time, this doesn't depend on the
 * machine's load.
 */
const inspect = (command: string, params?: object) => desktop.call('inspectWindow', editor.id, command, params);
await inspect('Performance.enable', { timeDomain: 'threadTicks' });
/**
 * Returns the total so far, in milliseconds. Waiting for frames first makes the drawing caused by
 * the last change part of the reading.
 */
async function workMs(): Promise<number> {
  await editor.evaluate(NEXT_FRAMES);
  const { metrics } = (await inspect('Performance.getMetrics')) as { metrics: { name: string; value: number }[] };
  return metrics.find(({ name }) => name === 'TaskDuration')!.value * 1000;
}

/** Waits for idle work. After an edit, the page calculates zoom paths, which must not count for the next edit. */
async function untilQuiet(): Promise<void> {
  // Quiet means less than one frame of work during half a second, including what the two readings
  // themselves cause.
  const isQuiet = async () => {
    const before = await workMs();
    await wait(QUIET_MS);
    return (await workMs()) - before < FRAME_MS || undefined;
  };
  await until('the page to have nothing to do', isQuiet, 60_000);
}

/** Returns the duration of each run in milliseconds. */
async function measure(runs: number, run: (count: number) => Promise<unknown>): Promise<number[]> {
  // Waits once for each series, not between its runs, so work that a run leaves behind can fall
  // into the next one.
  await untilQuiet();
  const times: number[] = [];
  // Counts from 1, which the callers rely on: the first pointer move is already one pixel from the
  // start, and the trims leave the long first segment alone.
  for (let count = 1; count <= runs; count++) {
    const before = await workMs();
    await run(count);
    times.push((await workMs()) - before);
  }
  return times;
}

/** Returns the 95th percentile of the durations, in frames. */
const frames95 = (times: number[]): number =>
  times.toSorted((one, other) => one - other)[Math.floor(times.length * 0.95)]! / FRAME_MS;

/** Measures an edit, including its undo step and all drawing. */
async function measureEdit(change: string): Promise<number> {
  // The change is source text, which the page evaluates with project and count in scope. The check
  // for an edit without effect keeps a mistake there from passing as a very fast edit. Of 180
  // durations, frames95 takes index 171 after sorting, so eight slower ones don't affect the
  // result.
  const times = await measure(EDITS, (count) =>
    editor.evaluate(`(({ editor, session }) => {
      const count = ${count};
      if (!editor.edit((project) => ({ ...project, ...${change} }))) throw new Error('Nothing has changed.');
      session.history.recordPendingStep();
    })(${EDITOR_ROOT})`),
  );
  return frames95(times);
}

/**
 * Drags the element horizontally by 60 pixels, one for each move, to the right if the direction is
 * 1 and to the left if it is -1. Returns the processor time of each move.
 */
async function drag(css: string, direction: number): Promise<number[]> {
  const countSteps = () => editor.evaluate(`${EDITOR_ROOT}.session.history.getEntries().length`);
  const stepsBefore = await countSteps();
  // Reads the place anew for each drag, because the one before has moved the element.
  const start = await editor.place({ css });
  const at = (move: number) => ({ x: start.x + direction * move, y: start.y });
  await desktop.movePointer(start);
  await desktop.call('sendPointer', { ...start, type: 'down', button: 'left', buttons: 1, clickCount: 1 });
  // Measuring first waits for a quiet page, with the button already held, so the work of pressing
  // it isn't counted.
  const times = await measure(MOVES, (move) => desktop.call('sendPointer', { ...at(move), type: 'move', buttons: 1 }));
  await desktop.call('sendPointer', { ...at(MOVES), type: 'up', button: 'left', buttons: 0, clickCount: 1 });
  // The new history entry can come after the release. Waiting for it keeps the next drag from
  // starting before this one has become a step of its own.
  await until('the drag to be an edit', async () => (await countSteps()) !== stepsBefore || undefined);
  return times;
}

/** Measures several drags. Each has only two or three slow movements, too few for a 95th percentile. */
async function measureDrags(css: string, direction: number): Promise<number> {
  // Five drags of 60 moves give 300 durations together, from which a single percentile is taken.
  const times: number[] = [];
  // Alternates the direction, so that no drag reaches the next block.
  for (let count = 0; count < DRAGS; count++) times.push(...(await drag(css, count % 2 ? -direction : direction)));
  return frames95(times);
}

/**
 * Recorded edits would fill the history, whose length then stops changing, and a drag after them
 * would wait in vain for a new entry.
 */
const zoomDragFrames = await measureDrags('[aria-label="Zoom 1"]', 1);
/**
 * Starts to the left, which shortens the segment, because the next one begins right at its end.
 */
const trimDragFrames = await measureDrags('[aria-label="Video segment 1"] ~ [data-handle=end]', -1);
// Takes the pointer off the timeline, so that blocks moving beneath it cause no extra work during
// the edits.
await editor.hover({ css: '[aria-label="Preview"]' });
/**
 * Edits 101 to 180 reach zooms a second time, but still change them: zoom 1 gets level 1.51 in
 * edit 1 and 2.51 in edit 101.
 */
const zoomFrames = await measureEdit(
  '{ zoomPoints: project.zoomPoints.with(count % 100, { ...project.zoomPoints[count % 100], zoomLevel: 1.5 + count / 100 }) }',
);
/**
 * Keeps the list short by dropping its first entry: from an empty list, edit 1 mutes segment-1,
 * and edit 2 releases it and mutes segment-2.
 */
const muteFrames = await measureEdit(
  '{ removedVideoAudioSegmentIds: [...project.removedVideoAudioSegmentIds.slice(1), "segment-" + count] }',
);
/**
 * Takes a second off a different segment each time: edit 1 changes segment 1 from 416–432 to
 * 416–431.
 */
const trimFrames = await measureEdit(`{ videoSegments: project.videoSegments.with(count, {
  ...project.videoSegments[count], endTime: project.videoSegments[count].endTime - 1 }) }`);
machine.keep('edited.png', await editor.picture());
await machine.close();

report([
  { name: 'a change of a zoom in a project of an hour, 95 % of them, in frames', ratio: zoomFrames, limit: 1 },
  { name: 'a mute in that project', ratio: muteFrames, limit: 1 },
  { name: 'a trim in that project, which moves every block', ratio: trimFrames, limit: 1 },
  { name: 'a pointer move while a zoom is dragged in that project', ratio: zoomDragFrames, limit: 1 },
  { name: 'a pointer move while a segment is trimmed', ratio: trimDragFrames, limit: 1 },
]);
