/*
 * Plays one user's day through a browser page that shows the desktop, with clicks, keys and drags
 * instead of direct requests. `spendDayWith` returns steps that share one person, page and running
 * application. The steps build on each other: the recording's editor is handed to editing, export
 * and sharing, and the library then has to list their results. After quitting, a second start gets
 * a new set of steps and must find the saved project again.
 */
import assert from 'node:assert/strict';
import path from 'node:path';
import type { Page } from 'playwright';
import { until } from '../../stand-ins/desktop/remote/deadline';
import type { RemoteWindow } from '../../stand-ins/desktop/remote/remote-window';
import { followToNewTab, openDesktopPage, withOwnBrowser } from '../support/browser/own-browser';
import { Person } from '../support/browser/person';
import { untilBlocks } from '../support/editor-projects';
import type { Lumarek, Machine } from '../support/machine';
import { expectEditor } from '../support/open-editor';
import { scenario } from '../support/scenario';
import { ScreenshotEditor } from '../support/screenshot-editor';
import { SHARE_BUTTON, SHARE_FORM_BUTTON } from '../support/shares';
import { makeSpeech, recognizeFile } from '../support/speech';
import { button, readPlayhead, untilShown, untilWords } from '../support/transcripts';

/**
 * Size of the display. Set the variable to another one, such as "1440x900@2", to see the scenario's pictures in that
 * size.
 */
const DISPLAY = process.env.LUMAREK_SCENARIO_DISPLAY ?? '1600x1000';
/**
 * The checks of the transcript and of the downloaded video look for "weather" from the second
 * phrase, so they have to change together with this text.
 */
const SCRIPT: [number, string][] = [
  [1, 'welcome to the garden'],
  [3.5, 'the weather is beautiful'],
];
/**
 * The recording runs for at least this long, so it has to extend beyond the last phrase.
 */
const SECONDS = 6;
/**
 * Matches the start of the label, so text after the title doesn't matter. The title goes into the
 * selector unescaped and mustn't contain a double quote.
 */
const row = (title: string) => ({ css: `[data-scroll-area] [aria-label^="${title}"]` });

/** Records the loudest sample that the desktop page plays. */
const NOTE_LOUDNESS = `window.loudest = 0;
  const { start } = AudioBufferSourceNode.prototype;
  AudioBufferSourceNode.prototype.start = function (...args) {
    loudest = this.buffer.getChannelData(0).reduce((most, sample) => Math.max(most, sample), loudest);
    start.apply(this, args);
  }`;

/**
 * The steps are bound to one running application. After `quit`, a new start needs a new call.
 */
function spendDayWith(machine: Machine, lumarek: Lumarek, page: Page) {
  const person = new Person(page, lumarek);
  const look = async (name: string) => machine.keep(`${name}.png`, await lumarek.picture());

  async function signIn(): Promise<void> {
    await person.click(await lumarek.window('/auth'), button('Continue with Google'));
    // The consent page is a real browser tab outside the simulated desktop, so Playwright's
    // locators operate it rather than `person`.
    const consent = await followToNewTab(page, 'button', 'Open in your browser');
    await consent.getByLabel('Another address').fill('ada@example.org');
    await consent.getByRole('button', { name: 'Continue' }).click();
    await consent.getByText("You're signed in").waitFor();
    await consent.close();
    const onboarding = await lumarek.window('/permissions');
    // The step with the permissions continues by itself, because all are granted.
    for (const name of ['Not now', 'Start using Lumarek']) await person.click(onboarding, button(name));
    await (await lumarek.window('/dock')).waitUntilShown();
  }

  async function annotateScreenshot(): Promise<void> {
    const dock = await lumarek.window('/dock');
    await person.click(dock, button('Capture'));
    // The next click uses a button of the same name. Waiting for "Display" makes sure that the
    // dock has reacted to the first click.
    await dock.waitFor(button('Display'));
    await person.click(dock, button('Capture'));
    await person.click(await lumarek.window('/capture-preview'), button('Edit'));
    const editor = await ScreenshotEditor.find(lumarek);
    await page.keyboard.press('r');
    // The drag draws a rectangle only once the tool is active, so the key press must have taken
    // effect first.
    await editor.window.waitFor({ css: '[aria-label=Rectangle][aria-pressed=true]' });
    const [from, to] = await editor.locate([0.2, 0.25], [0.45, 0.5]);
    await person.drag(from!, to!);
    await until('the rectangle', async () => (await editor.countLayers()) === 1 || undefined);
    await look('screenshot-editor');
    await person.click(editor.window, button('Export settings'));
    await person.saveAs('Annotated', () => person.click(editor.window, button('Export File')));
    await person.click(editor.window, button('No thanks'));
    await editor.window.waitFor(button('Open in Finder'));
    // The close button belongs to the desktop page that draws the window, not to the editor's own
    // content.
    await page.locator('.window-buttons [aria-label=Close]').click();
    await editor.window.waitUntilClosed();
  }

  async function record(): Promise<RemoteWindow> {
    const dock = await lumarek.window('/dock');
    await person.chooseFromStatusMenu('Open dock');
    await person.click(dock, button('Record'));
    await person.click(dock, button('No camera'));
    await person.click(dock, { role: 'menuitemradio', name: 'fake_device_0' });
    await person.click(dock, button('No microphone'));
    await person.click(dock, { role: 'menuitemradio', name: 'Built-in Microphone' });
    await person.click(dock, button('Record'));
    // Drops the first two characters of the timer's text: "0:06" becomes "06", which is 6 and ends
    // the wait. This reads the seconds only, so "1:05" would count as 5.
    const hasEnded = async () => Number((await dock.text({ role: 'timer' })).slice(2)) >= SECONDS || undefined;
    await until('the script to be spoken', hasEnded, 60_000);
    return expectEditor(lumarek, () => person.click(dock, button('Stop recording')));
  }

  async function edit(editor: RemoteWindow): Promise<void> {
    // Must come before playback, since buffers that started earlier aren't counted. It keeps the
    // highest sample so far: after 0.02, a buffer that peaks at 0.3 raises it to 0.3, which passes
    // the limit of 0.05.
    await page.evaluate(NOTE_LOUDNESS);
    await person.click(editor, button('Play'));
    await until('the voice to be heard', async () => (await page.evaluate('loudest > 0.05')) || undefined);
    await untilShown(editor, button('Play'));
    await person.click(editor, button('Skip back'));
    // The arrow key moves the playhead from where it stands, so it has to be at 0 first. The split
    // then falls at 1 and leaves a segment on each side.
    await until('the start', async () => (await readPlayhead(editor)) === 0 || undefined);
    await page.keyboard.press('ArrowRight');
    await until('the first second', async () => (await readPlayhead(editor)) === 1 || undefined);
    await person.click(editor, button('Split'));
    await untilBlocks(editor, 'Video segment', 2);
    await person.click(editor, button('Transcript'));
    await person.click(editor, button('Download & Generate'));
    await untilWords(editor, 'the transcript', (words) => words.includes('weather'));
    await look('recording-editor');
  }

  async function exportAndDownload(editor: RemoteWindow): Promise<void> {
    await person.click(editor, button('Export settings'));
    await person.click(editor, button('720p'));
    await person.saveAs('Garden', () => person.click(editor, button('Export File')));
    await untilShown(editor, button('Save project'));
    // Saves after the split and the transcript, because `reopenProject` expects to find both
    // again.
    await person.click(editor, button('Save project'));
    await editor.waitFor(button('Saved'));
    await look('exported');
    await person.click(editor, button('Open in Finder'));
    // Starts listening before the click, since a download that began earlier would be missed.
    const [download] = await Promise.all([
      page.waitForEvent('download'),
      page.getByRole('button', { name: 'Download Garden.mp4' }).click(),
    ]);
    const file = path.join(machine.folder, 'downloaded.mp4');
    await download.saveAs(file);
    // Recognizing a spoken word in the downloaded file shows that the voice went through
    // recording, export and download.
    assert.ok((await recognizeFile(file)).some(({ text }) => text === 'weather'));
  }

  async function shareAndWatch(editor: RemoteWindow): Promise<void> {
    await person.click(editor, SHARE_BUTTON);
    await person.click(editor, { role: 'textbox', name: 'Video name' });
    // Selects the suggested name so that typing replaces it. The viewer's title is compared with
    // the whole new name.
    await page.keyboard.press('Control+a');
    await page.keyboard.type('Tour');
    await person.click(editor, SHARE_FORM_BUTTON);
    await untilShown(editor, button('Open shared video'));
    await look('shared');
    await person.click(editor, button('Open shared video'));
    const viewer = await followToNewTab(page, 'button', 'Open in your browser');
    // Browsers may block playback with sound that no user action has started, so the video is
    // muted first.
    await viewer.locator('video').evaluate((video) => Object.assign(video, { muted: true }).play());
    const hasPlayed = () => viewer.evaluate('document.querySelector("video").currentTime > 0.5');
    // The position must advance, because a started video could still be stuck at its beginning.
    await until('the shared video to play', async () => (await hasPlayed()) || undefined);
    assert.equal(await viewer.title(), 'Tour');
    await viewer.close();
  }

  async function findEverything(): Promise<RemoteWindow> {
    await person.chooseFromStatusMenu('Dashboard');
    const library = await lumarek.window('/library');
    // Waits for an image within each row, so a row without its thumbnail isn't enough.
    for (const title of ['Screenshot', 'Garden', 'Tour']) await library.waitFor({ css: `${row(title).css} img` });
    await look('library');
    return library;
  }

  async function reopenProject(): Promise<void> {
    const library = await findEverything();
    await person.click(library, button('Projects'));
    const editor = await expectEditor(lumarek, () => person.click(library, row('Garden')));
    await untilBlocks(editor, 'Video segment', 2);
    await person.click(editor, button('Transcript'));
    await untilWords(editor, 'the transcript', (words) => words.includes('weather'));
    await look('reopened');
  }

  async function quit(): Promise<void> {
    await person.chooseFromStatusMenu('Quit app');
    // The second start must not overlap with this run, so the step lasts until the application has
    // ended.
    await lumarek.ended;
  }

  return {
    signIn,
    annotateScreenshot,
    record,
    edit,
    exportAndDownload,
    shareAndWatch,
    findEverything,
    quit,
    reopenProject,
  };
}

/**
 * Goes from an empty machine to a shared link and back to the project, using only a browser that shows the simulated
 * desktop.
 */
await scenario(
  'whole-day',
  (machine) =>
    withOwnBrowser(async (browser) => {
      // Made once, outside `start`, so that both runs get the same microphone file.
      const microphoneFile = await makeSpeech(path.join(machine.folder, 'talk.wav'), SCRIPT, 4 * SECONDS);
      async function start() {
        const lumarek = await machine.start({ isSignedOut: true, microphoneFile });
        return spendDayWith(machine, lumarek, await openDesktopPage(browser, await lumarek.address));
      }
      const today = await start();
      await today.signIn();
      await today.annotateScreenshot();
      const editor = await today.record();
      await today.edit(editor);
      await today.exportAndDownload(editor);
      await today.shareAndWatch(editor);
      await today.findEverything();
      await today.quit();
      // Starts with the same options as before but doesn't sign in, so the account from the first
      // run has to be remembered.
      await (await start()).reopenProject();
    }),
  { displays: [DISPLAY], withWindows: true },
);
