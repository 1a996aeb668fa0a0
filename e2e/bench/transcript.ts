/*
 * Measures how the recording editor handles the transcript of an hour, in three stages. The first
 * builds the view, captions and clean-up ranges directly in this process. In the second the
 * application transcribes an hour of speech, while a script loaded into its main process records
 * the longest task. For the third a prepared transcript replaces the recognised one, and steps of
 * the playhead, the selection and a slider are timed in the page. The first and third stage use
 * the same transcript and segments.
 */
import { readFileSync, rmSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { say, transcriptOf } from '../../src/pages/recording-editor/transcript/testing/transcripts';
import { findTranscriptCleanupTargets } from '../../src/pages/recording-editor/transcript/text/cleanup-targets';
import { buildSubtitleCaptions } from '../../src/pages/recording-editor/transcript/text/subtitle-captions';
import { buildTranscriptView } from '../../src/pages/recording-editor/transcript/text/transcript-view';
import { getDefaultPreset } from '../../src/render-model/text/subtitle-presets';
import { until } from '../../stand-ins/desktop/remote/deadline';
import { median, report } from '../support/bench';
import { EDITOR_ROOT } from '../support/editor-handle';
import { runMediaTool } from '../support/export/export-helper';
import { Machine } from '../support/machine';
import { openEditor, recordingPath } from '../support/open-editor';
import { makeSpeech } from '../support/speech';
import { showTranscriptPanel } from '../support/transcripts';

const FRAME_MS = 1000 / 60;
const LONG_TASK_MS = 50;
const HOUR_SECONDS = 3600;

/** A transcript of 10,000 words in 1,000 paragraphs, for 300 segments with a cut after each. */
const transcriptData = transcriptOf(
  ...Array.from({ length: 1000 }, (_, index) => say('so um this is what we have built last week.', index * 3.59)),
);
/**
 * A segment starts every 12 seconds and lasts 11.9, which leaves a cut of 0.1 seconds. The last
 * one ends at 3,599.9 seconds, just within the hour.
 */
const videoSegments = Array.from({ length: 300 }, (_, index) => ({
  id: `segment-${index}`,
  startTime: index * 12,
  endTime: index * 12 + 11.9,
}));

function timeRebuild(): number {
  // A new array for each run, so that a result remembered for the same array can't be used again.
  const segments = [...videoSegments];
  const start = performance.now();
  const view = buildTranscriptView(transcriptData, segments, [])!;
  buildSubtitleCaptions(view, [], {}, getDefaultPreset(), { videoSegments: segments, cardTimes: [] });
  findTranscriptCleanupTargets(view, segments, {}, true);
  return performance.now() - start;
}
/**
 * The median of 21 runs keeps the first ones, which are slower while the code is still being
 * compiled, from deciding the result.
 */
const rebuildMs = median(Array.from({ length: 21 }, timeRebuild));

/** Runs in the main process and records its longest task since the last SIGUSR2 signal. */
const WATCH_TASKS = (file: string) => `
  const usedMs = () => Object.values(process.cpuUsage()).reduce((sum, part) => sum + part / 1000, 0);
  let [longest, wall, used] = [0, performance.now(), usedMs()];
  setInterval(() => {
    longest = Math.max(longest, Math.min(performance.now() - wall, usedMs() - used));
    [wall, used] = [performance.now(), usedMs()];
  }, 2).unref();
  process.on('SIGUSR2', () => {
    require('node:fs').writeFileSync(${JSON.stringify(file)}, JSON.stringify(longest));
    longest = 0;
  });`;

/** Runs a function 31 times. Returns its duration and the number of changed words for each run. */
const STEP = `async (step) => {
  const changed = new Set();
  const observer = new MutationObserver((records) => records.forEach(({ target }) => changed.add(target)));
  observer.observe(document.querySelector('section[aria-label=Transcript]'), { subtree: true, attributes: true, childList: true, characterData: true });
  const steps = [];
  for (let index = 0; index < 31; index++) {
    await new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)));
    changed.clear();
    const start = performance.now();
    await step(index);
    await new Promise(queueMicrotask).then(() => {});
    steps.push([performance.now() - start, changed.size]);
  }
  observer.disconnect();
  return steps;
}`;

/** Selects words like a drag across 2,000 of them. */
const SELECT = `(index) => {
  const words = document.querySelectorAll('[data-transcript-word-id]');
  getSelection().setBaseAndExtent(words[0].firstChild, 0, words[1970 + index].firstChild, 2);
  document.dispatchEvent(new Event('selectionchange'));
}`;

/** Presses an arrow key in the focused slider. */
const STEP_SLIDER = `() => document.activeElement.dispatchEvent(new KeyboardEvent('keydown', { key: 'ArrowUp', bubbles: true }))`;

const machine = await Machine.open('bench-transcript');
const [watcher, longestFile] = [path.join(machine.folder, 'watch-tasks.cjs'), path.join(machine.folder, 'longest')];
// The script must exist before the start, which loads it with --require. Its timer compares
// elapsed time with processor time and keeps the smaller. A gap of 80 ms with 12 ms of processor
// time counts as 12, so waiting for other processes isn't taken for a long task.
writeFileSync(watcher, WATCH_TASKS(longestFile));
// Uses the real speech engine with the tiny model. It recognises a word at every moment with sound, so the result is as
// long as a real one.
const lumarek = await machine.start({
  runtimeOptions: [`--require=${watcher}`],
  environment: { LUMAREK_SPEECH_ENGINE: undefined },
});
await lumarek.window('/dock');
const speech = await makeSpeech(path.join(machine.folder, 'speech.wav'), [[0.5, 'welcome to the garden']], 3);
const videoPath = recordingPath(machine, 'hour.mov');
// The picture is tiny and has one frame per second, so an hour of it is made quickly. The short
// speech file repeats without end until -t cuts the recording at 3,600 seconds.
await runMediaTool(
  'ffmpeg',
  ...['-f', 'lavfi', '-i', 'color=s=64x36:r=1', '-stream_loop', '-1', '-i', speech, '-t', String(HOUR_SECONDS)],
  ...['-pix_fmt', 'yuv420p', '-c:a', 'copy', videoPath],
);
const editor = await openEditor(lumarek, { videoPath, hasMicAudio: true });
await showTranscriptPanel(editor);

function readLongestTaskMs(): Promise<number> {
  // The old file is removed before the signal, so that the wait can't return the value of the
  // previous call.
  rmSync(longestFile, { force: true });
  process.kill(lumarek.processId, 'SIGUSR2');
  return until('the longest task', () => JSON.parse(readFileSync(longestFile, 'utf8')));
}
// Only the side effect matters here: the signal sets the longest task back to 0, so that starting
// and opening the editor aren't counted.
await readLongestTaskMs();
await editor.click({ role: 'button', name: 'Download & Generate' });
const countWords = () => editor.evaluate(`document.querySelectorAll('[data-transcript-word-id]').length`);
/**
 * The count is 0 until the page shows words, and turning it into undefined keeps the wait going,
 * for up to ten minutes.
 */
const recognized = await until('the transcript of an hour', async () => (await countWords()) || undefined, 600_000);
/**
 * Read before the document is replaced below, so that the value belongs to the transcription
 * alone.
 */
const longestTaskMs = await readLongestTaskMs();

const pieces = JSON.stringify({ transcriptData, videoSegments, showSubtitles: true });
// The JSON text becomes an object literal inside the evaluated code, and its three properties
// replace those of the project. The page measurements therefore don't depend on what the speech
// engine recognised.
await editor.evaluate(`${EDITOR_ROOT}.editor.edit((project) => ({ ...project, ...${pieces} }))`);
/**
 * Both texts are joined to a call in the page, which gives 31 pairs of duration and changed nodes.
 * Each step starts after a frame and ends after pending microtasks, so the observer has delivered
 * its records before they are counted. Layout and painting that follow later aren't included.
 */
const measure = async (step: string) =>
  (await editor.evaluate(`(${STEP})(${step})`)) as [ms: number, changed: number][];
/**
 * Moves the playhead by a quarter of a second each time, from 0.1 to 7.6 seconds.
 */
const playing = await measure(`(index) => ${EDITOR_ROOT}.editor.store.patch({ currentTime: 0.1 + index / 4 })`);
/**
 * The selection always begins at the first word and its end moves from word index 1970 to 2000,
 * one word for each step.
 */
const selecting = await measure(SELECT);
// The click gives the field the focus, which the next measurement needs because it sends its keys
// to the active element.
await editor.click({ role: 'spinbutton', name: 'Padding' });
const sliding = await measure(STEP_SLIDER);
await machine.close();

report([
  {
    name: 'view, captions and clean-up ranges of 10,000 words on 300 segments, in frames',
    ratio: rebuildMs / FRAME_MS,
    limit: 2,
  },
  { name: 'words that a playhead step changes', ratio: Math.max(...playing.map(([, changed]) => changed)), limit: 1 },
  {
    name: 'a playhead step to the next word, in frames',
    ratio: median(playing.map(([ms]) => ms)) / FRAME_MS,
    limit: 1,
  },
  {
    name: 'a step of a selection over 2,000 words, in frames',
    ratio: median(selecting.map(([ms]) => ms)) / FRAME_MS,
    limit: 1,
  },
  { name: 'a step of a slider, in frames', ratio: median(sliding.map(([ms]) => ms)) / FRAME_MS, limit: 1 },
  {
    name: `longest task of the main process while an hour is transcribed to ${recognized} words, in long tasks`,
    ratio: longestTaskMs / LONG_TASK_MS,
    limit: 1,
  },
]);
