/*
 * Takes one talk through the desktop application from microphone to exported video, in a single
 * scenario whose steps build on each other. `record` lets the synthesised script play into a
 * recording and returns the editor window, and `generate` obtains the transcript there through a
 * model download that is held up halfway. The words read right after that are the baseline for the
 * edits that follow. At the end the exported file goes through speech recognition and single
 * frames are searched for caption pixels, so the edits are judged by sound and picture too.
 */
import assert from 'node:assert/strict';
import path from 'node:path';
import sharp from 'sharp';
import { until } from '../../stand-ins/desktop/remote/deadline';
import type { RemoteWindow } from '../../stand-ins/desktop/remote/remote-window';
import { runMediaTool } from '../support/export/export-helper';
import type { Lumarek, Machine } from '../support/machine';
import { expectEditor } from '../support/open-editor';
import { previewPicture } from '../support/preview';
import { scenario } from '../support/scenario';
import { makeSpeech, recognizeFile } from '../support/speech';
import {
  button,
  exportSmallVideo,
  LONG_WORK_MS,
  listSoundFiles,
  menuItem,
  readPlayhead,
  readWords,
  showTranscriptPanel,
  untilWords,
} from '../support/transcripts';

/**
 * The numbers are start times in seconds. The check of the playhead depends on them: the paragraph
 * written at 7 must be found within 0.4 s of 7.15.
 */
const SCRIPT: [number, string][] = [
  [1, 'welcome to the garden'],
  [3.2, 'um'],
  [4.5, 'this is a mistake'],
  [7, 'my telephone number'],
  [9.5, 'the weather is beautiful'],
  [12.5, 'people are watching'],
];
/**
 * Must lie well past 12.5, where the last sentence starts, or the recording would stop before it
 * is spoken.
 */
const SECONDS = 15;

async function record(lumarek: Lumarek): Promise<RemoteWindow> {
  const dock = await lumarek.window('/dock');
  await dock.waitUntilShown();
  await dock.click(button('Record'));
  await dock.click(button('No microphone'));
  await dock.click({ role: 'menuitemradio', name: 'Built-in Microphone' });
  await dock.click(button('Record'));
  // Drops the first two characters, so "0:15" becomes 15 and ends the wait; this holds for takes
  // under a minute. A false comparison turns into undefined, which `until` takes as a reason to
  // try again.
  const hasEnded = async () => Number((await dock.text({ role: 'timer' })).slice(2)) >= SECONDS || undefined;
  await until('the script to be spoken', hasEnded, 60_000);
  return expectEditor(lumarek, () => dock.click(button('Stop recording')));
}

/** Creates a transcript. The host delays the second half of the archive until the progress bar has shown the first. */
async function generate(machine: Machine, editor: RemoteWindow): Promise<void> {
  // Does nothing until the host is asked for the model; the fault then replaces it with the
  // function that finishes that response.
  let sendRest = () => {};
  machine.cloud.modelHost.fault = (response, bytes) => {
    // Announces the full length but writes half, so the client knows the total and keeps waiting.
    // With an odd length both `subarray` calls round the same fraction down, and no byte is lost
    // or repeated: 7 bytes split into 3 and 4.
    response.setHeader('Content-Length', bytes.length).write(bytes.subarray(0, bytes.length / 2));
    sendRest = () => response.end(bytes.subarray(bytes.length / 2));
  };
  await showTranscriptPanel(editor);
  await editor.click(button('Download & Generate'));
  const readBar = () => editor.evaluate(`document.querySelector('[aria-label="Downloading model…"]')?.ariaValueNow`);
  // The bar can rest at 35 because the host sends nothing more before `sendRest`. While there is
  // no bar, the value read cannot equal 35 and the wait goes on.
  await until(
    'the bar to show half of the download',
    async () => Number(await readBar()) === 35 || undefined,
    LONG_WORK_MS / 4,
  );
  sendRest();
  await untilWords(editor, 'the transcript', (words) => words.length > 0);
}

/** Counts pixels in the chosen highlight colour, which nothing else in the picture has. */
async function countGreenPixels(picture: Buffer): Promise<number> {
  const pixels = await sharp(picture).removeAlpha().raw().toBuffer();
  let count = 0;
  // Without alpha a colour pixel takes three bytes, hence the step. The limits leave room for
  // blending and video encoding: (20, 230, 40) counts, while (120, 255, 120) does not.
  for (let at = 0; at < pixels.length; at += 3) {
    if (pixels[at]! < 70 && pixels[at + 1]! > 200 && pixels[at + 2]! < 70) count++;
  }
  return count;
}

const word = (text: string) => ({ text });

/** A person records a talk, edits it by deleting words, adds captions and exports it. */
await scenario(
  'transcript',
  async (machine) => {
    const microphoneFile = await makeSpeech(path.join(machine.folder, 'talk.wav'), SCRIPT, 2 * SECONDS);
    const lumarek = await machine.start({ microphoneFile });
    const editor = await record(lumarek);
    await generate(machine, editor);
    const spoken = await readWords(editor);
    for (const text of ['welcome', 'garden', 'mistake', 'telephone', 'weather', 'watching']) {
      assert.ok(spoken.includes(text), `"${text}" is not among: ${spoken.join(' ')}`);
    }
    await until('the extracted sound to be deleted', () => listSoundFiles(machine).length === 0 || undefined);

    // A click on a paragraph moves the playhead to it, and words are highlighted while they are played.
    await editor.click(word('telephone'));
    const start = await until('the playhead to move', async () => (await readPlayhead(editor)) || undefined);
    assert.ok(Math.abs(start - 7.15) < 0.4, `The paragraph begins at ${start}.`);
    await untilWords(editor, 'the played words', (words) => words.at(-1) === 'my', '[data-played]');
    machine.keep('selected.png', await editor.picture());
    await editor.click(button('Mute'));
    await untilWords(editor, 'the muted words', (words) => words.join(' ') === 'my telephone number', '[data-muted]');
    await editor.click(button('Play'));
    await untilWords(editor, 'the words to be played', (words) => words.includes('weather'), '[data-played]');
    await editor.press(' ');

    await editor.click(word('garden'), { count: 2 });
    await editor.waitFor({ role: 'textbox', name: 'Correct word' });
    // Added to the existing text, so "garden" becomes "gardens now". It stays one entry in the
    // transcript despite its space, as the comparison with `kept` expects.
    await editor.type('s now\n');
    await editor.waitFor(word('gardens now'));

    // Selects words by dragging from the middle of one to the middle of another.
    await lumarek.desktop.drag(await editor.place(word('this')), await editor.place(word('mistake')));
    await editor.click(button('Delete'));
    await untilWords(editor, 'the sentence to go', (words) => !words.includes('this') && !words.includes('mistake'));

    await editor.click(word('weather'));
    await editor.click(button('Delete'));
    await editor.click({ text: 'Deleted' });
    await editor.click(button('Recover'));
    await editor.waitFor(word('weather'));

    // Corrects the filler word to "Um,", because the simulated speech engine recognises "um" or "bum", depending on the
    // exact time. Corrected words count as spoken.
    await editor.click(word(spoken[spoken.indexOf('garden') + 1]!), { count: 2 });
    await editor.fill({ role: 'textbox', name: 'Correct word' }, 'Um,\n');
    await editor.click(button('Options'));
    await editor.click(menuItem('Remove filler words'));
    await editor.waitUntilGone(word('Um,'));
    await editor.click(button('Options'));
    await editor.hover(menuItem('Remove silences'));
    machine.keep('silences.png', await editor.picture());
    await editor.click(menuItem('Remove silences'));
    await editor.waitUntilGone({ text: '…' });
    const kept = await readWords(editor);
    // Neither slice contains "garden", the filler or the deleted sentence. From "welcome to the
    // garden um this is a mistake my telephone" they are "welcome to the" and "my telephone".
    // Muted words are still expected, as muting does not take them out of the transcript.
    const [before, after] = [spoken.slice(0, spoken.indexOf('garden')), spoken.slice(spoken.indexOf('mistake') + 1)];
    assert.deepEqual(kept, [...before, 'gardens now', ...after]);

    await editor.click(word('weather'), { count: 2 });
    await editor.press('Escape');
    await editor.click(button('Options'));
    await editor.click(menuItem('Add subtitles'));
    await editor.fill({ role: 'textbox', name: 'Highlight color' }, '00ff00');
    await editor.click(button('Uppercase'));
    await editor.fill({ role: 'textbox', name: 'Preset name' }, 'Green\n');
    const showsGreen = async () => (await countGreenPixels(await previewPicture(editor))) > 50;
    // Starts with the preset without green, so the green captions have to vanish first and then
    // return; the other order could pass on captions that were already showing.
    for (const name of ['Default', 'Green']) {
      await editor.click(button('Caption presets'));
      await editor.click(button(name));
      await until(`captions of "${name}"`, async () => (await showsGreen()) === (name === 'Green') || undefined);
    }
    machine.keep('captions.png', await editor.picture());

    const file = path.join(machine.home, 'Talk.mp4');
    await exportSmallVideo(lumarek, editor, file);
    const heard = await recognizeFile(file);
    const find = (text: string) => heard.find((each) => each.text === text);
    const texts = `Heard: ${heard.map(({ text }) => text).join(' ')}`;
    assert.ok(['welcome', 'garden', 'weather', 'watching'].every(find), texts);
    assert.ok(!['um', 'bum', 'mistake', 'telephone', 'number'].some(find), texts);
    // The two words start 11.5 s apart in the script, so a result under 7 s shows that the cuts
    // reached the export.
    const talkSeconds = find('watching')!.start - find('welcome')!.start;
    assert.ok(talkSeconds < 7, `The 12 s of the talk still take ${talkSeconds} s.`);

    const frameAt = (seconds: number) =>
      runMediaTool('ffmpeg', '-ss', String(seconds), '-i', file, '-frames:v', '1', '-f', 'apng', '-');
    const captioned = await frameAt(find('weather')!.start + 0.2);
    machine.keep('exported.png', captioned);
    assert.ok((await countGreenPixels(captioned)) > 50);
    // Words that were muted must have no caption.
    assert.equal(await countGreenPixels(await frameAt(find('weather')!.start - 0.6)), 0);
  },
  { displays: ['1440x900'] },
);
