/*
 * Makes transcripts fail in many ways in the running application, and checks after each failure
 * what the person sees and what remains on disk and among the processes. The first half uses the
 * real engine with a model host that misbehaves, the second half interrupts the recogniser and
 * gives it recordings without usable speech. The steps of the first half build on each other: the
 * model stays absent until the faulty downloads and the full disk are done, and later steps need
 * it installed.
 */
import assert from 'node:assert/strict';
import { mkdirSync, rmSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import type { Delivery } from '../../stand-ins/cloud/model-host';
import { until } from '../../stand-ins/desktop/remote/deadline';
import type { RemoteWindow } from '../../stand-ins/desktop/remote/remote-window';
import { killAll } from '../../stand-ins/processes-of';
import { runMediaTool } from '../support/export/export-helper';
import type { Machine } from '../support/machine';
import { makeNumberedVideo } from '../support/numbered-video';
import { openEditor, recordingPath } from '../support/open-editor';
import { scenario } from '../support/scenario';
import { onSmallDisk, takeOwnMounts } from '../support/small-disk';
import { makeSpeech } from '../support/speech';
import {
  button,
  LONG_WORK_MS,
  listFolder,
  listSoundFiles,
  menuItem,
  showTranscriptPanel,
  speechFolder,
  untilShown,
  untilWords,
} from '../support/transcripts';

const DOWNLOAD = button('Download & Generate');
const GENERATE = button('Generate Transcript');

/**
 * Each fault is paired with the message that the dialog must show for it. The first pair is also
 * used to check the wait after a failure.
 */
const BAD_DOWNLOADS: [RegExp, Delivery][] = [
  [
    /the connection was lost/,
    (response, bytes) => response.setHeader('Content-Length', bytes.length).write('half', () => response.destroy()),
  ],
  [/size mismatch/, (response) => response.end('Moved elsewhere')],
  [/checksum mismatch/, (response, bytes) => response.end(Buffer.from(bytes).reverse())],
];

const findProcesses = (machine: Machine, name: string) =>
  machine.processes().filter(({ command }) => command.includes(name));
const findWorkers = (machine: Machine) => findProcesses(machine, 'utility-host');
const findRecognizers = (machine: Machine) => findProcesses(machine, 'pocketsphinx');

/**
 * Combines a plain picture with the sound, which is repeated endlessly and cut at `seconds`. Three
 * seconds of speech can thus fill a video of 300 seconds.
 */
async function makeVideoWith(machine: Machine, name: string, soundFile: string, seconds: number) {
  const videoPath = recordingPath(machine, name);
  await runMediaTool(
    'ffmpeg',
    ...['-f', 'lavfi', '-i', 'color=s=64x36:r=1', '-stream_loop', '-1', '-i', soundFile],
    ...['-t', String(seconds), '-pix_fmt', 'yuv420p', videoPath],
  );
  return { videoPath, hasMicAudio: true };
}

/** Waits until there is no extracted sound, no partial download and no running recogniser. */
const untilNothingIsLeft = (machine: Machine) =>
  until('all that the attempt made to go', () => {
    // Entries that start with "sherpa-onnx" are the installed model and may stay. Anything else in
    // the folder counts as a leftover.
    const halves = listFolder(speechFolder(machine)).filter((name) => !name.startsWith('sherpa-onnx'));
    // A failed assertion makes `until` try again, so the clean-up may take a moment. The last
    // difference tells what remained.
    assert.deepEqual([...halves, ...listSoundFiles(machine), ...findRecognizers(machine)], []);
    return true;
  });

/**
 * Starts a transcript that must fail, compares the dialog with `detail` and dismisses it, so that
 * the editor is ready for another attempt. It returns only after the leftovers are gone.
 */
async function failsWith(machine: Machine, editor: RemoteWindow, start: typeof GENERATE, detail: RegExp) {
  await editor.click(start);
  await untilShown(editor, { text: 'Transcript generation failed' });
  assert.match(await editor.text({ css: '[role=alertdialog], [role=dialog]' }), detail);
  await editor.click(button('Dismiss'));
  await untilNothingIsLeft(machine);
}

/** Kills the idle speech process, which refuses further downloads for a minute after a failed one. */
async function skipTheWait(machine: Machine): Promise<void> {
  // There must be exactly one worker. With none, there would be no wait to skip, and with several,
  // the check below would follow only the first.
  const workers = findWorkers(machine);
  assert.equal(workers.length, 1);
  killAll(workers);
  // A process keeps its folder in `/proc` until its parent has collected its exit status, so this
  // also waits for the application to notice the end.
  await until('the worker to be gone', () => !listFolder('/proc').includes(String(workers[0]!.pid)) || undefined);
}

/**
 * A cancellation must bring back the button that started the work and must not be reported as a
 * failure. The message is looked for last, when the work has ended and could have shown it.
 */
async function cancel(machine: Machine, editor: RemoteWindow, start: typeof GENERATE): Promise<void> {
  await editor.click(button('Cancel'));
  await editor.waitFor(start);
  await untilNothingIsLeft(machine);
  assert.equal(await editor.count({ text: 'Transcript generation failed' }), 0);
}

async function failWithTheRealEngine(machine: Machine, speech: string): Promise<void> {
  const { modelHost } = machine.cloud;
  const folder = speechFolder(machine);
  // Removes the variable that selects the engine, so that the application uses its own one and has
  // to download the model.
  const lumarek = await machine.start({ environment: { LUMAREK_SPEECH_ENGINE: undefined } });
  const editor = await openEditor(lumarek, await makeVideoWith(machine, 'short.mp4', speech, 3));
  await showTranscriptPanel(editor);

  // Sends five bytes of the announced length and leaves the response open, so the download can't
  // finish before it is cancelled.
  modelHost.fault = (response, bytes) => response.setHeader('Content-Length', bytes.length).write('begun');
  await editor.click(DOWNLOAD);
  await until('the download to begin', () => listFolder(folder).length || undefined, LONG_WORK_MS);
  await cancel(machine, editor, DOWNLOAD);

  for (const [detail, fault] of BAD_DOWNLOADS) {
    modelHost.fault = fault;
    await failsWith(machine, editor, DOWNLOAD, detail);
    // Only the first fault is followed by a second attempt without skipping the wait, which must
    // be refused with the remaining seconds.
    if (fault === BAD_DOWNLOADS[0]![1]) await failsWith(machine, editor, DOWNLOAD, /Try again in \d+ seconds/);
    await skipTheWait(machine);
  }
  modelHost.fault = null;
  // The folder must exist before a disk can be mounted over it.
  mkdirSync(folder, { recursive: true });
  // The disk of 2 MiB is too small for the installation. The check for leftovers also runs inside
  // `failsWith`, while this disk is still mounted.
  await onSmallDisk(folder, 2, () => failsWith(machine, editor, DOWNLOAD, /The disk is full/));
  await skipTheWait(machine);

  // Makes a transcript and removes it again, so that the editor offers a start button for the next
  // round. Returns the process ids of the workers.
  const generateAndRemove = async (start: typeof GENERATE) => {
    await editor.click(start);
    await untilWords(editor, 'what the tiny model hears', (words) => words.includes('sound'));
    await editor.click(button('Options'));
    await editor.click(menuItem('Remove transcript'));
    return findWorkers(machine).map(({ pid }) => pid);
  };
  // The first call downloads the model and the second finds it installed. Equal ids show that the
  // same process served both.
  assert.deepEqual(await generateAndRemove(DOWNLOAD), await generateAndRemove(GENERATE));

  // Kills the speech process, which still has the good model in memory, so that the next one loads the damaged model.
  await skipTheWait(machine);
  // The first entry is the model's folder, as the checks before have left nothing else there.
  writeFileSync(path.join(folder, listFolder(folder)[0]!, 'tokens.txt'), 'not a token at all\n'.repeat(100));
  await failsWith(machine, editor, GENERATE, /Parakeet model failed to load\. Delete ~/);
  // Follows the advice of the message. The button still offers to generate, and that must now
  // fetch the model again by itself.
  rmSync(folder, { recursive: true });
  await generateAndRemove(GENERATE);

  await lumarek.kill();
  // The application was killed and couldn't stop its worker, so the worker has to notice this
  // itself.
  await until('the worker to end with the application', () => findWorkers(machine).length === 0 || undefined);
}

async function failWhileRecognizing(machine: Machine, speech: string): Promise<void> {
  const lumarek = await machine.start();
  const open = async (recording: { videoPath: string; hasMicAudio: boolean }) => {
    const editor = await openEditor(lumarek, recording);
    await showTranscriptPanel(editor);
    return editor;
  };
  // Waits for the recogniser's own process, so that the following step interrupts recognition and
  // not the preparation before it.
  const untilRecognizing = () =>
    until('the recogniser to work', () => findRecognizers(machine).length || undefined, LONG_WORK_MS);

  // At 300 seconds, the video keeps the recogniser busy long enough to be interrupted twice: by
  // the cancel button, and by closing the window.
  const long = await open(await makeVideoWith(machine, 'long.mp4', speech, 300));
  await long.click(GENERATE);
  await untilRecognizing();
  await cancel(machine, long, GENERATE);
  await long.click(GENERATE);
  await untilRecognizing();
  await long.close();
  // The window may close before it confirms the click.
  await long.click(button('Discard')).catch((error) => assert.match(error.message, /has been closed/));
  await long.waitUntilClosed();
  // Closing the window must stop the recogniser and remove the extracted sound, just as a
  // cancellation does.
  await untilNothingIsLeft(machine);

  const videoPath = await makeNumberedVideo(recordingPath(machine, 'mute.mp4'), {
    seconds: 1,
    width: 320,
    height: 180,
    hasSound: false,
  });
  // The recording claims to have microphone sound although its file has none, so the lack is found
  // only when the transcript is made.
  await failsWith(machine, await open({ videoPath, hasMicAudio: true }), GENERATE, /This recording has no sound\./);

  // The sentence would start at 5 seconds, but the file ends at 2, so it has a sound track with
  // nothing but silence. That leads to a message of its own and not to the failure dialog.
  const silence = await makeSpeech(path.join(machine.folder, 'silence.wav'), [[5, 'too late']], 2);
  const silent = await open(await makeVideoWith(machine, 'silent.mp4', silence, 2));
  await silent.click(GENERATE);
  await untilShown(silent, { text: 'No speech was found in this video.' });
}

// Must come before the scenario. The first process waits here for its copy and exits with its
// status, so only the copy, which may mount disks, goes on.
await takeOwnMounts();
/** Checks that every failure of a transcript is reported, leaves no files behind, and can be repeated. */
await scenario(
  'transcript-failures',
  async (machine) => {
    const speech = await makeSpeech(path.join(machine.folder, 'speech.wav'), [[0.5, 'welcome to the garden']], 3);
    await failWithTheRealEngine(machine, speech);
    await failWhileRecognizing(machine, speech);
  },
  { displays: ['1280x800'] },
);
