/*
 * Records a spoken take with the camera over an edited video and checks that its place in time
 * survives trimming, moving, a crash, the preview and the export. `findOnsets` turns sound into
 * times, and `spokenAt`, worked out from the saved project and the voice file, is the moment
 * against which preview and export are measured. The script that notes devices has to be in the
 * page before a device is opened, because the checks for closed devices read its list. The
 * recordings folder lies on a small disk, which is filled for the last take.
 */
import assert from 'node:assert/strict';
import { mkdirSync, readFileSync } from 'node:fs';
import path from 'node:path';
import { until } from '../../stand-ins/desktop/remote/deadline';
import type { RemoteWindow } from '../../stand-ins/desktop/remote/remote-window';
import { chooseFromMenu, countBlocks, saveAs, untilBlocks } from '../support/editor-projects';
import { runMediaTool } from '../support/export/export-helper';
import type { Lumarek, Machine } from '../support/machine';
import { makeNumberedVideo, readSound, type Sound } from '../support/numbered-video';
import { expectEditor, openEditor, recordingPath } from '../support/open-editor';
import { scenario } from '../support/scenario';
import { fillDisk, onSmallDisk, takeOwnMounts } from '../support/small-disk';
import { makeSpeech } from '../support/speech';
import { button, exportSmallVideo, listFolder, readPlayhead } from '../support/transcripts';

/** Sentences that the microphone plays from the moment it is opened. The first one will be trimmed away. */
const SCRIPT: [number, string][] = [
  [0.8, 'hello'],
  [3, 'welcome to the garden'],
];
/**
 * The three fit together: the take of 5 s reaches the sentence at 3, the trim of 2 s removes
 * "hello" at 0.8 but not that sentence, and the move is negative to go left.
 */
const TAKE_SECONDS = 5;
const TRIMMED_SECONDS = 2;
const MOVED_SECONDS = -1;
const STOP = button('Stop Voiceover Recording');

/**
 * Runs inside the page. The original function is bound to `mediaDevices`, which it needs as its
 * receiver, and the wrapper passes the stream on unchanged while collecting its tracks across
 * calls.
 */
const NOTE_DEVICES = `{
  window.tracks = [];
  const open = navigator.mediaDevices.getUserMedia.bind(navigator.mediaDevices);
  navigator.mediaDevices.getUserMedia = async (wanted) => {
    const stream = await open(wanted);
    tracks.push(...stream.getTracks());
    return stream;
  };
}`;

/**
 * An empty list satisfies `every` as well, so this means something only after a device was opened;
 * `failToRecord` asserts a noted video track first.
 */
const untilDevicesAreClosed = (editor: RemoteWindow) =>
  until(
    'the devices to be closed',
    async () => (await editor.evaluate(`tracks.every((track) => track.readyState === 'ended')`)) || undefined,
  );

/** Returns the time of the first sound, and of each later one that follows at least a second of silence. */
function findOnsets({ samples, sampleRate }: Sound): number[] {
  const onsets: number[] = [];
  // Lets the very first loud sample count as an onset, wherever it lies.
  let lastLoud = -Infinity;
  for (const [index, sample] of samples.entries()) {
    if (Math.abs(sample) < 0.05) continue;
    // The gap is counted from the last loud sample, not from the last onset, so a long sentence is
    // one onset. At 48000 samples a second, sound ending at 62400 and resuming at 144000 leaves
    // 81600 and gives a new onset at 3 s.
    if (index - lastLoud > sampleRate) onsets.push(index / sampleRate);
    lastLoud = index;
  }
  return onsets;
}

async function dragBy(editor: RemoteWindow, css: string, seconds: number): Promise<void> {
  // Track width over duration is pixels per second; dividing by `innerWidth` makes it a share of
  // the window, which the width of the bounds turns into the units of the drag. With a track of
  // 1200 for 12 s, a page 1000 wide and bounds of 500, 2 s become 100. It is measured at each call
  // because edits can change the duration.
  const pagePixelsPerSecond = `document.querySelector('[aria-label="Video track"]').clientWidth /
    document.querySelector('[aria-label=Playhead]').ariaValueMax / innerWidth`;
  const x = seconds * Number(await editor.evaluate(pagePixelsPerSecond)) * editor.record.bounds.width;
  await editor.drag({ css }, { x: Math.round(x), y: 0 });
}

/**
 * Drags by the difference to the present position, so from 2 to 6 it moves 4 s to the right.
 */
async function seek(editor: RemoteWindow, seconds: number): Promise<void> {
  await dragBy(editor, '[aria-label=Playhead] [data-part=grip]', seconds - (await readPlayhead(editor)));
  await until(
    'the playhead to arrive',
    async () => Math.abs((await readPlayhead(editor)) - seconds) < 0.1 || undefined,
  );
}

/** Cuts out a second and adds a title card at the beginning. */
async function cutAndAddCard(editor: RemoteWindow): Promise<void> {
  for (const [index, seconds] of [1, 2].entries()) {
    await seek(editor, seconds);
    await chooseFromMenu(editor, 'Edit', 'Split Clip');
    await untilBlocks(editor, 'Video segment', index + 2);
  }
  await editor.click(button('Video segment 2'));
  await editor.press('Backspace');
  await untilBlocks(editor, 'Video segment', 2);
  await editor.click(button('Skip back'));
  await chooseFromMenu(editor, 'Edit', 'Add Block');
  await untilBlocks(editor, 'Title card', 1);
}

async function record(editor: RemoteWindow, seconds: number): Promise<void> {
  const start = await readPlayhead(editor);
  await chooseFromMenu(editor, 'Edit', 'Add Voiceover');
  await editor.waitFor({ role: 'timer', name: 'Voiceover countdown' });
  await until('the take', async () => (await readPlayhead(editor)) >= start + seconds || undefined, 40_000);
  await editor.click(STOP);
}

function readCheckpoint(machine: Machine) {
  const root = path.join(machine.userData, 'editor-recovery', 'v1');
  return JSON.parse(readFileSync(path.join(root, listFolder(root)[0]!, 'current.json'), 'utf8')).state;
}

async function failToRecord(lumarek: Lumarek, editor: RemoteWindow): Promise<void> {
  await editor.click(button('Skip forward'));
  await chooseFromMenu(editor, 'Edit', 'Add Voiceover');
  await editor.waitFor({ text: 'No space to add voiceover at this timestamp.' });

  await editor.click(button('Skip back'));
  await lumarek.desktop.setPermissions({ microphone: 'denied' });
  await chooseFromMenu(editor, 'Edit', 'Add Voiceover');
  await editor.waitFor({
    text: 'Microphone unavailable. Allow Lumarek to use it in System Settings, under Privacy & Security.',
  });
  // The camera had been opened although the microphone was refused, so it has to be released even
  // though no take came about.
  assert.ok(await editor.evaluate(`tracks.some(({ kind }) => kind === 'video')`));
  await untilDevicesAreClosed(editor);
  assert.equal(await editor.count({ css: '[aria-label="Audio track"]' }), 0);
  await lumarek.desktop.setPermissions({ microphone: 'granted' });
}

await takeOwnMounts();
/**
 * A person records a voiceover with the camera over an edited recording, moves the clip, crashes the editor, and
 * exports.
 */
await scenario(
  'voiceover',
  async (machine) => {
    const recordings = path.dirname(recordingPath(machine, 'screen.mp4'));
    mkdirSync(recordings, { recursive: true });
    await onSmallDisk(recordings, 32, async () => {
      const microphoneFile = await makeSpeech(path.join(machine.folder, 'voice.wav'), SCRIPT, 30);
      const lumarek = await machine.start({ microphoneFile });
      await lumarek.window('/dock');
      // Without sound of its own, the video leaves the voice as the only thing to hear, which the
      // single onset in the export depends on.
      const video = { seconds: 12, width: 320, height: 180, hasSound: false };
      const videoPath = await makeNumberedVideo(recordingPath(machine, 'screen.mp4'), video);
      let editor = await openEditor(lumarek, { videoPath });
      await editor.evaluate(NOTE_DEVICES);
      await cutAndAddCard(editor);
      await editor.click(button('Add new asset'));
      await editor.click(button('Microphone settings'));
      await editor.click(button('fake_device_0'));
      await editor.press('Escape');
      await failToRecord(lumarek, editor);

      await seek(editor, 6);
      await record(editor, TAKE_SECONDS);
      await untilBlocks(editor, 'Voiceover', 1);
      await untilDevicesAreClosed(editor);
      const [taken] = await until('a checkpoint', () =>
        readCheckpoint(machine).voiceoverSegments[0] ? readCheckpoint(machine).voiceoverSegments : undefined,
      );
      assert.ok(Math.abs(taken.startTime - 6) < 0.1, `The take begins at ${taken.startTime}.`);

      await dragBy(editor, '[aria-label="Voiceover 1"] ~ [data-handle=start]', TRIMMED_SECONDS);
      await dragBy(editor, '[aria-label="Voiceover 1"]', MOVED_SECONDS);
      // Trimming at the start pushes the beginning from 6 to 8, and the move takes it back to 7.
      const wantedStart = 6 + TRIMMED_SECONDS + MOVED_SECONDS;
      await until(
        'the placed clip to be in a checkpoint',
        () => Math.abs(readCheckpoint(machine).voiceoverSegments[0].startTime - wantedStart) < 0.3 || undefined,
      );

      // Expected before the crash, so the dialog cannot appear unobserved; it is answered inside
      // `expectEditor`, which yields the new window.
      const prompt = lumarek.desktop.expectDialog(60_000);
      await editor.crash();
      editor = await expectEditor(lumarek, async () => (await prompt).choose('Continue Editing'));
      const project = await saveAs(lumarek, editor, path.join(machine.home, 'Walk.lumarek'));
      const [clip] = project.voiceoverSegments;
      const [camera] = project.cameraSegments;
      assert.ok(Math.abs(clip.sourceOffset - TRIMMED_SECONDS) < 0.3, `${clip.sourceOffset} s are trimmed away.`);
      // Compares the start of the camera and of the voiceover as times of the recording: without the title card before
      // the clip, and with the second that was cut out.
      assert.ok(Math.abs(camera.startTime - (clip.startTime - project.fillerBlocks[0].duration + 1)) < 0.05);
      assert.ok(Math.abs(camera.recordingStartTime - clip.sourceOffset) < 0.001);

      const voiceFile = path.join(recordings, listFolder(recordings).find((name) => name.startsWith('voiceover'))!);
      // Start minus offset is where the untrimmed take would begin: 7 - 2 = 5. With the second
      // sentence 3 s into the file, it is due at 8. Index 1 passes over "hello", which is still in
      // the file.
      const spokenAt = clip.startTime - clip.sourceOffset + findOnsets(await readSound(voiceFile))[1]!;

      await seek(editor, 5);
      const listener = await machine.listen();
      await editor.click(button('Play'));
      await until('the voice', () => findOnsets(listener.heard())[0]);
      // This and `sinceOnset` both tell how long the voice has been going on, one by the playhead
      // and one by the captured sound, so the delay until the wait noticed it cancels out. A
      // playhead at 8.4 against 8 gives 0.4, and 3.5 s of sound with an onset at 3.1 gives 0.4
      // too.
      const lateness = (await readPlayhead(editor)) - spokenAt;
      const heard = listener.stop();
      const sinceOnset = heard.samples.length / heard.sampleRate - findOnsets(heard)[0]!;
      assert.ok(Math.abs(lateness - sinceOnset) < 0.5, `The preview speaks ${lateness - sinceOnset} s late.`);
      await editor.click(button('Pause'));
      machine.keep('playing.png', await editor.picture());

      const file = path.join(machine.home, 'Walk.mp4');
      await exportSmallVideo(lumarek, editor, file);
      const onsets = findOnsets(await readSound(file));
      assert.ok(
        onsets.length === 1 && Math.abs(onsets[0]! - spokenAt) < 0.08,
        `Heard at ${onsets}, not at ${spokenAt}.`,
      );
      // Whether the camera is visible: its test picture is green, and the bubble is in the lower right corner.
      const showsCamera = async (seconds: number) => {
        // Scaling an 8 by 8 patch to one pixel blends it into one colour, and raw rgb24 makes the
        // output the three bytes taken apart below.
        const corner = ['-vf', 'crop=8:8:iw*0.96:ih*0.93,scale=1:1', '-f', 'rawvideo', '-pix_fmt', 'rgb24', '-'];
        const [red, green, blue] = await runMediaTool(
          'ffmpeg',
          '-ss',
          String(seconds),
          '-i',
          file,
          '-frames:v',
          '1',
          ...corner,
        );
        return green! > red! + 60 && green! > blue! + 60;
      };
      assert.deepEqual(
        [await showsCamera(clip.startTime - 0.6), await showsCamera(clip.startTime + 0.6)],
        [false, true],
      );

      // On a full disk, the voiceover stays in the editor, and is saved once there is space.
      const free = fillDisk(recordings);
      await editor.click(button('Skip back'));
      await record(editor, 0.5);
      await editor.waitFor({
        text: "The voiceover couldn't be written to disk. Free some space, then save the project.",
      });
      assert.equal(await countBlocks(editor, 'Voiceover'), 2);
      free();
      assert.equal(
        (await saveAs(lumarek, editor, path.join(machine.home, 'Two.lumarek'))).voiceoverFilenames.length,
        2,
      );
    });
  },
  { displays: ['1440x900'] },
);
