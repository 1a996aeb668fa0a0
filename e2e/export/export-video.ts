/*
 * Drives the application through its windows as a person would and judges the exported files by
 * the frame numbers and tones that the source video carries. The first editor exports a video and
 * a GIF, cancels a third export and saves the project. Copies of that project then supply the
 * shapes and the crop, so saving has to come before them. At the end the application restarts with
 * another platform setting, refuses a GIF and replaces an earlier export.
 */
import assert from 'node:assert/strict';
import {
  appendFileSync,
  cpSync,
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  statSync,
  truncateSync,
  writeFileSync,
} from 'node:fs';
import path from 'node:path';
import type { DashboardReceipt } from '../../src/contracts/library/dashboard';
import type { FrameSettings } from '../../src/contracts/project/project-settings';
import { until } from '../../stand-ins/desktop/remote/deadline';
import type { RemoteWindow } from '../../stand-ins/desktop/remote/remote-window';
import { readProjectFile } from '../support/editor-projects';
import { runMediaTool } from '../support/export/export-helper';
import type { Lumarek } from '../support/machine';
import { makeNumberedVideo, readFrameNumber, readFrameNumbers, readSound, toneAt } from '../support/numbered-video';
import { openEditor, recordingPath } from '../support/open-editor';
import { scenario } from '../support/scenario';

const EXPORT_LIMIT_MS = 120_000;
/**
 * Applies from the click on the cancel button until both the helper process and the progress
 * dialog are gone.
 */
const CANCEL_LIMIT_MS = 2000;
const EXPORT = { css: '[data-export-trigger] > button:first-child' };
const PROGRESS = { role: 'dialog', name: 'Export progress' };
const SUCCESS = { text: 'Exported successfully.' };
const button = (name: string) => ({ role: 'button', name });

/** Position of the video inside the default padding, in fractions of a canvas with the video's shape. */
const VIDEO_AREA = { x: 113.8 / 1920, y: 64 / 1080, width: 1692.4 / 1920, height: 952 / 1080 };

/**
 * Each entry holds the changed frame settings, the button for the resolution and the expected
 * size. The custom canvas of 1001 × 400 shows the rounding: at a width of 1280 its height would be
 * 511.5, and 512 is expected.
 */
const SHAPES: [Partial<FrameSettings>, string, string][] = [
  [{ aspectRatio: '16:9' }, '4K', '3840x2160'],
  [{ aspectRatio: '16:10' }, '1440p', '2560x1600'],
  [{ aspectRatio: '9:16' }, '1080p', '1080x1920'],
  [{ aspectRatio: '4:5' }, '720p', '1024x1280'],
  [{ aspectRatio: '1:1' }, '720p', '1280x1280'],
  [{ aspectRatio: 'custom', customCanvasWidth: 1001, customCanvasHeight: 400 }, '720p', '1280x512'],
];

/** Makes a project too large for the web engine, by appending an empty sparse box to its video. */
function enlargeVideo(projectDir: string): void {
  const assets = path.join(projectDir, 'assets');
  const video = path.join(assets, readdirSync(assets).find((name) => name.endsWith('.mp4'))!);
  // 300 MiB, which still fits the 32-bit size field of the box.
  const addedBytes = 300 * 2 ** 20;
  // An MP4 box starts with four bytes for its size and four for its type. The dots hold the place
  // of the size, which the next line writes over them. Players skip a box of type `free`.
  const box = Buffer.from('....free');
  box.writeUInt32BE(addedBytes);
  // Read before the header is appended. The box's size includes its own 8 header bytes, so the
  // file must end at exactly the old size plus `addedBytes`.
  const { size } = statSync(video);
  appendFileSync(video, box);
  // Lengthens the file without writing the content, so the added part reads as zeros and takes
  // hardly any room on a disk that supports sparse files.
  truncateSync(video, size + addedBytes);
}

/** Records every percentage and remaining time that the page shows. */
const NOTE_PROGRESS = `window.shown = [];
  new MutationObserver(() => {
    const bar = document.querySelector('[role=progressbar][aria-label=Export]');
    if (bar) shown.push([Number(bar.ariaValueNow), Number(/\\d+/.exec(bar.nextSibling.textContent) ?? 0)]);
  }).observe(document.body, { subtree: true, childList: true, characterData: true })`;

/**
 * Joins codec, width, height and frame rate with an x, as in `h264x1920x1080x30/1`, so one
 * comparison covers them all.
 */
const describeVideo = async (file: string) =>
  String(
    await runMediaTool(
      'ffprobe',
      '-select_streams',
      'v',
      '-show_entries',
      'stream=codec_name,width,height,avg_frame_rate',
      '-of',
      'csv=p=0:s=x',
      file,
    ),
  ).trim();

/** Clicks the given buttons in the export settings and starts an export to this file. */
async function startExport({ desktop }: Lumarek, editor: RemoteWindow, file: string, ...choices: string[]) {
  if (choices.length > 0) await editor.click(button('Export settings'));
  for (const choice of choices) await editor.click(button(choice));
  // Starts to listen before the click, because the dialog could otherwise open unnoticed.
  const dialog = desktop.expectDialog();
  // With choices the settings are open and have their own export button. Without them the main
  // button starts the export with the current settings.
  await editor.click(choices.length > 0 ? button('Export File') : EXPORT);
  await (await dialog).choosePaths(file);
}

const untilShown = (editor: RemoteWindow, query: { text: string }) =>
  until(query.text, async () => (await editor.count(query)) > 0 || undefined, EXPORT_LIMIT_MS);

/**
 * Closes the message and waits for it to go. Otherwise the next export would take the old message
 * for its own success.
 */
async function exportTo(...[lumarek, editor, ...rest]: Parameters<typeof startExport>) {
  await startExport(lumarek, editor, ...rest);
  await untilShown(editor, SUCCESS);
  await editor.click(button('Close'));
  await editor.waitUntilGone(SUCCESS);
}

/**
 * Expects the source's frame numbers in order and without gaps. With 90 frames and a step of 2
 * these are 0, 2, 4 up to 178. A frame whose number can't be read becomes undefined and fails the
 * comparison.
 */
async function assertShowsTheRecording(file: string, frameCount: number, step = 1, area = VIDEO_AREA) {
  const frames = (await readFrameNumbers(file, area)).map((number) => number?.frame);
  assert.deepEqual(
    frames,
    Array.from({ length: frameCount }, (_, index) => index * step),
  );
}

/**
 * A person exports a recording as video and GIF in several shapes and sizes, cancels once, and exports without the
 * helper.
 */
await scenario('export-video', async (machine) => {
  const folder = path.join(machine.home, 'Exports');
  const inFolder = (name: string) => path.join(folder, name);
  mkdirSync(folder);
  const lumarek = await machine.start();
  const dock = await lumarek.window('/dock');
  writeFileSync(inFolder('no disk'), '');
  // The parent of this folder is an ordinary file, so the folder can't be created. Saving has to
  // work all the same, and the project is later looked for in the home folder's `Lumarek`.
  await dock.request('updateAppPreferences', { recordingProjectFolder: inFolder('no disk/Recordings') });
  const videoPath = await makeNumberedVideo(recordingPath(machine, 'screen.mp4'), {
    seconds: 6,
    width: 640,
    height: 360,
  });
  const editor = await openEditor(lumarek, { videoPath, hasMicAudio: true, recordingResolution: '4k' });

  // Has to be installed before the export starts, or the first percentages would be missing from
  // the record.
  await editor.evaluate(NOTE_PROGRESS);
  await startExport(lumarek, editor, inFolder('Démo.mp4'));
  await untilShown(editor, { text: 'Also save an editable project?' });
  machine.keep('question.png', await editor.picture());
  await editor.click(button('No thanks'));
  await editor.click(button('Save project'));
  await editor.waitFor(button('Saved'));
  machine.keep('exported.png', await editor.picture());
  await editor.click(button('Close'));
  assert.equal(await describeVideo(inFolder('Démo.mp4')), 'h264x1920x1080x30/1');
  // Six seconds at 30 frames per second.
  await assertShowsTheRecording(inFolder('Démo.mp4'), 180);
  // The tone heard at 4.25 seconds must come from second 4 of the source, which shows that the
  // sound keeps its place.
  assert.equal(toneAt(await readSound(inFolder('Démo.mp4')), 4.25)?.sourceSeconds, 4);

  const shown = (await editor.evaluate('shown')) as [percent: number, secondsLeft: number][];
  machine.keep('progress.json', JSON.stringify(shown));
  // A set keeps the order of first appearance. If the bar showed 10, 12 and then 11 for the first
  // time, the list would differ from its sorted copy.
  const percents = [...new Set(shown.map(([percent]) => percent))];
  assert.deepEqual(
    percents,
    percents.toSorted((a, b) => a - b),
  );
  assert.ok(percents.length >= 10, `The bar showed only ${percents}.`);
  // The remaining time is recorded as 0 when the text beside the bar contains no digits.
  assert.deepEqual(shown.at(-1), [100, 0]);

  assert.equal((await lumarek.desktop.notification('Recording export complete')).body, 'Démo.mp4 is ready.');
  const readRecents = (): DashboardReceipt[] =>
    JSON.parse(readFileSync(path.join(machine.userData, 'receipts.json'), 'utf8'));
  // The entry can appear before its thumbnail, so the file is read again until both are there.
  const recent = await until('the thumbnail', () =>
    readRecents().find(({ title, thumbnailPath }) => title === 'Démo' && thumbnailPath),
  );
  assert.equal(recent.durationMs, 6000);
  // Frame 30 is the picture at one second.
  assert.deepEqual(await readFrameNumber(readFileSync(recent.thumbnailPath!), VIDEO_AREA), { source: 0, frame: 30 });

  await exportTo(lumarek, editor, inFolder('Demo.gif'), 'GIF');
  assert.match(await describeVideo(inFolder('Demo.gif')), /^gifx640x360x/);
  // The GIF takes every second frame, so six seconds give 90 instead of 180.
  await assertShowsTheRecording(inFolder('Demo.gif'), 90, 2);

  const files = readdirSync(folder);
  await startExport(lumarek, editor, inFolder('Cancelled.mp4'), 'MP4', '60FPS', '4K');
  // A count of 0 doesn't end the wait, so the cancel comes after at least one frame has been
  // encoded.
  await until('frames', async () => (await editor.request('listExportJobs'))[0]?.framesEncoded, EXPORT_LIMIT_MS);
  machine.keep('exporting.png', await editor.picture());
  await editor.click(button('Cancel export'));
  const isHelperRunning = () => machine.processes().some(({ command }) => command.includes('--job-id'));
  await until(
    'the export to end',
    async () => (!isHelperRunning() && (await editor.count(PROGRESS)) === 0) || undefined,
    CANCEL_LIMIT_MS,
  );
  // Compares with the listing from before the export, so a partial or temporary file would keep
  // this waiting until it fails.
  await until('its files to go', () => String(readdirSync(folder)) === String(files) || undefined);
  await editor.close();
  await editor.waitUntilClosed();

  const projects = path.join(machine.home, 'Lumarek');
  const saved = path.join(projects, readdirSync(projects).find((name) => name.endsWith('.lumarek'))!);
  /** Changes a copy of the project and exports its first three frames. */
  async function exportCopy(
    name: string,
    resolution: string,
    change: Record<string, unknown>,
    prepare?: (projectDir: string) => void,
  ) {
    const [projectDir, file] = [inFolder(`${name}.lumarek`), inFolder(`${name}.mp4`)];
    // Each case changes its own copy, because the saved project is read for every copy and opened
    // once more at the end.
    cpSync(saved, projectDir, { recursive: true });
    // A tenth of a second at 30 frames per second gives the three frames.
    const videoSegments = [{ id: 'moment', startTime: 0, endTime: 0.1 }];
    writeFileSync(
      path.join(projectDir, 'project.json'),
      JSON.stringify({ ...readProjectFile(saved), videoSegments, ...change }),
    );
    // Runs before the editor opens the copy, so the editor meets the changed video from the start.
    prepare?.(projectDir);
    const copy = await openEditor(lumarek, { projectDir });
    await exportTo(lumarek, copy, file, resolution);
    await copy.close();
    await copy.waitUntilClosed();
    return file;
  }

  const { settings } = readProjectFile(saved);
  for (const [index, [shape, resolution, size]] of SHAPES.entries()) {
    const shaped = { settings: { ...settings, video: { ...settings.video, ...shape } } };
    assert.equal(await describeVideo(await exportCopy(`Shape ${index}`, resolution, shaped)), `h264x${size}x30/1`);
  }

  const band = { canvasCropRegion: { x: 0, y: 0.3, width: 1, height: 0.4 } };
  const cropped = await exportCopy('Large and cropped', '720p', band, enlargeVideo);
  // The crop keeps 0.4 of the height, and 0.4 × 720 is 288.
  assert.equal(await describeVideo(cropped), 'h264x1280x288x30/1');
  // Converts the area from the whole canvas to the cropped band. The top becomes (0.059 - 0.3) /
  // 0.4, about -0.60, and the height 0.881 / 0.4, about 2.20. The video therefore reaches beyond
  // the picture at the top and the bottom.
  const inBand = { ...VIDEO_AREA, y: (VIDEO_AREA.y - 0.3) / 0.4, height: VIDEO_AREA.height / 0.4 };
  await assertShowsTheRecording(cropped, 3, 1, inBand);
  await lumarek.quit();

  // Starts as on another system than macOS, which has no native export helper.
  const elsewhere = await machine.start({ environment: { LUMAREK_PLATFORM: 'linux' } });
  // Opens the cropped video in an editor, which plays a copy of it. A later export must be able to replace the
  // original.
  await openEditor(elsewhere, { videoPath: cropped, hasMicAudio: false });
  const reopened = await openEditor(elsewhere, { projectDir: saved });
  await startExport(elsewhere, reopened, inFolder('Refused.gif'), 'GIF');
  // The refusal has to name its reason, and the editor must remain usable, since the same window
  // exports a video next.
  await reopened.waitFor({ text: 'GIF export requires the native exporter (native_helper_requires_macos).' });
  machine.keep('refused.png', await reopened.picture());
  await reopened.click(button('Continue'));
  await exportTo(elsewhere, reopened, cropped, 'MP4', '720p');
  // The file held three cropped frames before, so 180 frames in the full area prove that it was
  // replaced.
  await assertShowsTheRecording(cropped, 180);
  assert.equal(toneAt(await readSound(cropped), 4.25)?.sourceSeconds, 4);
  assert.ok(!existsSync(inFolder('Refused.gif')));
});
