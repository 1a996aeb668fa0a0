import { execFileSync } from 'node:child_process';
import { writeFileSync } from 'node:fs';
import { report } from '../support/bench';
import { EDITOR_ROOT } from '../support/editor-handle';
import { Machine } from '../support/machine';
import { makeNumberedVideo } from '../support/numbered-video';
import { openEditor, recordingPath } from '../support/open-editor';
import { untilFrameShows } from '../support/preview';

const FRAME_MS = 1000 / 60;
const SECONDS = 3600;
const SAMPLES = 60;
const NEXT_FRAMES = 'new Promise((resolve) => requestAnimationFrame(() => requestAnimationFrame(resolve)))';

/** 200 segments, 100 zooms, and a transcript whose 500 sentences are a caption each. */
const FILL_PROJECT = `({ editor, session }) => {
  const list = (length, make) => Array.from({ length }, (_, index) => make(index));
  const videoSegments = list(200, (index) => ({
    id: 'segment-' + index, startTime: index * 18, endTime: index * 18 + 18, speed: 1,
    splitBoundaryLeft: 'cut-' + index, splitBoundaryRight: 'cut-' + (index + 1),
  }));
  const zoomPoints = list(100, (index) => ({
    id: 'zoom-' + index, startTime: index * 36 + 4, endTime: index * 36 + 14,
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
const minute = await makeNumberedVideo(recordingPath(machine, 'minute.mp4'), { seconds: 60, width: 640, height: 360 });
const videoPath = recordingPath(machine, 'hour.mp4');
execFileSync('ffmpeg', [
  '-v',
  'error',
  '-stream_loop',
  '60',
  '-i',
  minute,
  '-t',
  `${SECONDS}`,
  '-c',
  'copy',
  videoPath,
]);
const cursorPath = recordingPath(machine, 'cursor.json');
const positions = Array.from({ length: SECONDS * 60 }, (_, index) => ({
  x: 0.5 + 0.3 * Math.sin(index / 200),
  y: 0.8 + 0.1 * Math.cos(index / 130),
  timestamp: index * FRAME_MS,
  pressed: index % 400 < 5,
}));
writeFileSync(cursorPath, JSON.stringify({ positions, screenWidth: 640, screenHeight: 360 }));

const lumarek = await machine.start();
const { desktop } = lumarek;
await (await lumarek.window('/dock')).waitUntilShown();
const editor = await openEditor(lumarek, { videoPath, cursorPath, hasMicAudio: true });
await untilFrameShows(editor, { frame: 0 });
await editor.evaluate(`(${FILL_PROJECT})(${EDITOR_ROOT})`);
const captionCount = Number(await editor.evaluate(`${EDITOR_ROOT}.editor.getView().subtitleCaptions.length`));

/** Processor time of the page itself: how busy the machine is doesn't count. */
const inspect = (command: string, params?: object) => desktop.call('inspectWindow', editor.id, command, params);
await inspect('Performance.enable', { timeDomain: 'threadTicks' });
async function workMs(): Promise<number> {
  await editor.evaluate(NEXT_FRAMES);
  const { metrics } = (await inspect('Performance.getMetrics')) as { metrics: { name: string; value: number }[] };
  return metrics.find(({ name }) => name === 'TaskDuration')!.value * 1000;
}

/** What 95 % of the runs take at most, in frames. */
async function measure(run: (count: number) => Promise<unknown>): Promise<number> {
  const times: number[] = [];
  for (let count = 1; count <= SAMPLES; count++) {
    const before = await workMs();
    await run(count);
    times.push((await workMs()) - before);
  }
  console.error(times.map((time) => time.toFixed(0)).join(' '));
  return times.sort((one, other) => one - other)[Math.floor(SAMPLES * 0.95)]! / FRAME_MS;
}

/** The edit with its consistency step, its step of Undo, and all that is drawn for it. */
const measureEdit = (change: string) =>
  measure((count) =>
    editor.evaluate(`(({ editor, session }) => {
      const count = ${count};
      if (!editor.edit((project) => ({ ...project, ...${change} }))) throw new Error('Nothing has changed.');
      session.history.recordPendingStep();
    })(${EDITOR_ROOT})`),
  );

const zoomFrames = await measureEdit(
  '{ zoomPoints: project.zoomPoints.with(count, { ...project.zoomPoints[count], zoomLevel: 2 }) }',
);
const muteFrames = await measureEdit(
  '{ removedVideoAudioSegmentIds: [...project.removedVideoAudioSegmentIds.slice(1), "segment-" + count] }',
);
const trimFrames = await measureEdit(`{ videoSegments: project.videoSegments.with(count * 3, {
  ...project.videoSegments[count * 3], endTime: project.videoSegments[count * 3].endTime - 1 }) }`);
machine.keep('edited.png', await editor.picture());
await machine.close();

report([
  { name: `captions ${captionCount}`, ratio: 0, limit: 1 },
  { name: 'a change of a zoom in a project of an hour, 95 % of them, in frames', ratio: zoomFrames, limit: 1 },
  { name: 'a mute in that project', ratio: muteFrames, limit: 1 },
  { name: 'a trim in that project, which moves every block', ratio: trimFrames, limit: 1 },
]);
