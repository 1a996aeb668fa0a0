/*
 * Browser tests that mount the real transcript panel and drive it with clicks, keys and text
 * selections. They check what reaches the editor's document and view, and sometimes where the text
 * sits on the screen. The helper `show` builds an editor around a short transcript, renders the
 * panel in a narrow scrolling sidebar and hands back the editor. Many effects arrive only after a
 * render or an animation, so those checks poll, while the plain `expect` calls rely on the change
 * being there already.
 */
import { beforeEach, expect, onTestFinished, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import type { SubtitlePreset } from '#contracts/project/subtitles';
import { installFakePageBridge } from '#page-services/testing/fake-page-bridge';
import { getDefaultPreset } from '#render-model/text/subtitle-presets';
import { Announcer } from '#ui-kit/layout/announcer.tsx';
import type { RecordingProjectState } from '../document/recording-project';
import { SidebarScroller } from '../shell/sidebar-scroller';
import { editorWith, say, transcriptOf } from './testing/transcripts';
import { TranscriptPanel } from './transcript-panel';

/**
 * Word ids are the paragraph index and the word index, so "Hello," is 0.0, "dear" is 0.1 and the
 * second "hello" is 1.2. The second argument of `say` is the second at which the paragraph begins.
 */
const TRANSCRIPT = transcriptOf(say('Hello, dear people', 1), say('I say hello to all of you here', 4));

const button = (name: string) => page.getByRole('button', { name, exact: true });
const word = (text: string) => page.getByText(text, { exact: true });
/**
 * Each span holds the space before its word too, so joining the spans without a separator gives
 * readable text, such as " dear people". The filter is appended to the selector, as in
 * `[data-muted]`.
 */
const readWords = (filter = '') =>
  [...document.querySelectorAll(`[data-transcript-word-id]${filter}`)].map((span) => span.textContent).join('');

/**
 * The sidebar has a fixed width and the height of the window, so that long transcripts scroll
 * inside it. Presets that the panel saves are collected in `saved` and don't come back through
 * `presets`.
 */
async function show(pieces: Partial<RecordingProjectState> = {}, presets: SubtitlePreset[] = []) {
  const editor = editorWith(TRANSCRIPT, pieces);
  const saved: SubtitlePreset[] = [];
  await render(
    <div style={{ display: 'flex', width: 300, height: '100vh' }}>
      <SidebarScroller>
        <div style={{ padding: '60px 20px' }}>
          <TranscriptPanel
            editor={editor}
            savedPresets={{ presets, save: (preset) => saved.push(preset), remove() {} }}
          />
          <Announcer />
        </div>
      </SidebarScroller>
    </div>,
  );
  return { editor, saved };
}

// `void` drops the return value, because vitest would run a function returned from `beforeEach` as
// a cleanup.
beforeEach(() => void installFakePageBridge());

test('a correction is saved for one word or all that are similar, and dropped when it is empty or cancelled', async () => {
  const { editor } = await show();
  // Selects the whole content of the input first, so the keys that follow replace the old word
  // instead of extending it.
  const correct = async (text: string, keys: string) => {
    await word(text).dblClick();
    await userEvent.keyboard(`{ControlOrMeta>}a{/ControlOrMeta}${keys}`);
  };
  await correct('dear', 'x{Escape}');
  await correct('dear', ' {Enter}');
  expect(editor.getDocument().transcriptWordEdits).toEqual({});

  // Exact matching is case-sensitive, so this finds word 1.2 and not "Hello,". The one similar
  // word is 0.0, which differs in its capital and comma, and both become "hi". The last correction
  // gets no Enter: the click elsewhere has to save it.
  await correct('hello', 'hi');
  await button('Correct in Similars (1)').click();
  await correct('dear', 'good');
  await page.getByText('Transcript').click();
  expect(editor.getDocument().transcriptWordEdits).toEqual({ '0.0': 'hi', '1.2': 'hi', '0.1': 'good' });
});

test('the keyboard alone selects, mutes and corrects words', async () => {
  const { editor } = await show();
  // The arrows go to "Hello," and on to "dear", then Shift extends the selection to "people". That
  // is the expected range, from 1.25 to 1.87 seconds.
  await userEvent.keyboard('{Tab}{Tab}{ArrowRight}{ArrowRight}{Shift>}{ArrowRight}{/Shift}');
  await expect
    .poll(() => editor.getView().transcriptTimeSelections)
    .toEqual([{ timelineStart: 1.25, timelineEnd: 1.87 }]);
  await userEvent.keyboard('{Tab}{Enter}');
  await expect.poll(() => readWords('[data-muted]')).toBe(' dear people');

  // The toolbar above the paragraph has disappeared, so the paragraph must have the focus again and receive these keys.
  await userEvent.keyboard('{ArrowRight}{Enter}!{Enter}');
  expect(editor.getDocument().transcriptWordEdits).toEqual({ '0.0': 'Hello,!' });
});

test('Command+S takes over the word that is corrected and reaches the editor, and no other key does', async () => {
  const { editor } = await show();
  const heard: [string, unknown][] = [];
  // Records the corrections at the moment the key reaches the window, or `true` if its default was
  // prevented. The expected entry thus proves that the word was saved before the editor could hear
  // Command+S.
  const listen = (event: KeyboardEvent) =>
    heard.push([event.key, event.defaultPrevented || editor.getDocument().transcriptWordEdits]);
  addEventListener('keydown', listen);
  onTestFinished(() => removeEventListener('keydown', listen));
  await word('dear').dblClick();
  // "dear" grows to "dearest" and Backspace leaves "deares". Command+Z in between must neither
  // change the text nor reach the window.
  await userEvent.keyboard('est{Meta>}z{/Meta}{Backspace}{Meta>}s{/Meta}');
  expect(heard).toEqual([['s', { '0.1': 'deares' }]]);
});

test('removing a transcript asks when corrections would be lost with it', async () => {
  const { editor } = await show({ transcriptWordEdits: { '0.0': 'Hi,' } });
  const remove = async () => {
    await button('Options').click();
    await page.getByRole('menuitem', { name: 'Remove transcript' }).click();
  };
  await remove();
  await button('Cancel').click();
  expect(readWords()).toMatch(/^Hi,/);
  await remove();
  await button('Remove').click();
  await expect.poll(() => editor.getDocument().transcriptData).toBeNull();

  // Removing the transcript also emptied the word edits, so the restored one has no corrections
  // and must go without a question.
  editor.edit((document) => ({ ...document, transcriptData: TRANSCRIPT }));
  await remove();
  expect(editor.getDocument().transcriptData).toBeNull();
});

test('a selection takes no word of which it touches only the space, and a click on muted words offers their run', async () => {
  await show();
  const textOf = (text: string) => word(text).element().firstChild!;
  // The text of a span begins with its space. Offset 4 in " say" is therefore behind the word, and
  // offset 1 in " all" is in front of it, which leaves only "hello to" selected.
  getSelection()!.setBaseAndExtent(textOf('say'), 4, textOf('all'), 1);
  // Ends the drag that has selected the text.
  document.dispatchEvent(new MouseEvent('mouseup'));
  expect(String(getSelection())).toBe('hello to');
  await button('Mute').click();
  await expect.poll(() => readWords('[data-muted]')).toBe(' hello to');
  await word('to').click();
  await button('Unmute').click();
  await expect.poll(() => readWords('[data-muted]')).toBe('');
});

/** Seventy paragraphs, "p0 and more" and so on, two seconds apart. No view has room for all of them. */
const LECTURE = {
  transcriptData: transcriptOf(...Array.from({ length: 70 }, (_, index) => say(`p${index} and more`, 2 * index))),
  duration: 140,
  videoSegments: [{ id: 'a', startTime: 0, endTime: 140 }],
};

test('a selection that is longer than the panel can be deleted from each of its paragraphs, and moves no text', async () => {
  const { editor } = await show(LECTURE);
  const placeOf = (name: string) => word(name).element().getBoundingClientRect().top;
  const before = placeOf('p20');
  getSelection()!.setBaseAndExtent(word('p5').element().firstChild!, 0, word('p30').element().firstChild!, 3);
  await expect.element(button('Delete')).toBeInTheDocument();
  // The toolbar has appeared by now, and must not have pushed the text down.
  expect(placeOf('p20')).toBe(before);
  const isBarInView = (name: string) => {
    word(name).element().scrollIntoView({ block: 'center' });
    const { top, bottom } = button('Delete').element().getBoundingClientRect();
    return top >= 0 && bottom <= innerHeight;
  };
  // p5, p25 and p29 lie within the selection, p69 far below it. Only near the selected paragraphs
  // may the bar be in view.
  expect(['p5', 'p29', 'p69', 'p25'].map(isBarInView)).toEqual([true, true, false, true]);
  await button('Delete').click();
  // p5 begins at 2 × 5 = 10 seconds, so the first remaining clip ends there. Polls because the
  // words dissolve before the cut is applied.
  await expect.poll(() => editor.getDocument().videoSegments.map(({ endTime }) => endTime)).toEqual([10, 140]);
});

test('after another panel, the transcript shows the same paragraph at the same height, also after an edit above it', async () => {
  const { editor } = await show(LECTURE);
  const scroller = document.querySelector('[data-scroller]')!;
  const placeOf = (name: string) => word(name).element().getBoundingClientRect().top;
  word('p40').element().scrollIntoView();
  await expect.poll(() => scroller.scrollTop).toBeGreaterThan(1000);
  // Scroll events are dispatched before the callbacks of the next frame, so listeners know the new
  // position from here on.
  await new Promise(requestAnimationFrame);
  const before = placeOf('p41');
  editor.setView({ captionSettingsOpen: true });
  await expect.element(word('p41')).not.toBeInTheDocument();
  expect(scroller.scrollTop).toBe(0);
  // Cuts the first 30 seconds, which hold p0 to p14. The text above p41 gets shorter, so restoring
  // the old scroll offset alone would show another paragraph.
  editor.edit((document) => ({ ...document, videoSegments: [{ id: 'a', startTime: 30, endTime: 140 }] }));
  editor.setView({ captionSettingsOpen: false });
  await expect.element(word('p41')).toBeVisible();
  expect(placeOf('p41')).toBeCloseTo(before, 0);
  expect(word('p3').query()).toBeNull();
});

// The two clips play in swapped order: source seconds 3 to 7 come first, then 0 to 3. The expected
// zoom from 4 to 6 is in source time, as the paragraph with "here" begins at 4. On the timeline
// that footage plays from 1 to 3.
test('a zoom covers the footage of its words, wherever that was moved, and needs two seconds', async () => {
  const moved = {
    id: 'moved',
    startTime: 0,
    endTime: 4,
    sourceStartTime: 3,
    sourceEndTime: 7,
    sourceTimelineStartTime: 3,
  };
  const first = {
    id: 'first',
    startTime: 4,
    endTime: 7,
    sourceStartTime: 0,
    sourceEndTime: 3,
    sourceTimelineStartTime: 0,
  };
  const { editor } = await show({ videoSegments: [moved, first] });
  await word('dear').click();
  await button('More actions').click();
  // Waits for the open menu first, because `query` doesn't retry and would also find nothing in a
  // menu that is still closed.
  await expect.element(page.getByRole('menuitem', { name: 'Split on end' })).toBeVisible();
  expect(page.getByRole('menuitem', { name: 'Add zoom' }).query()).toBeNull();
  await userEvent.keyboard('{Escape}{Escape}');

  await word('here').click();
  await button('More actions').click();
  await page.getByRole('menuitem', { name: 'Add zoom' }).click();
  expect(editor.getDocument().zoomPoints).toMatchObject([{ startTime: 4, endTime: 6 }]);
});

// With two other presets, the blank name becomes "Custom Preset #3". With five, nothing is saved,
// yet the changed style still applies to the document.
test.each([
  [2, ['Custom Preset #3']],
  [5, []],
])('a changed style without a name is saved beside %i others as %j', async (count, names) => {
  const presets = Array.from({ length: count }, (_, index) => ({ ...getDefaultPreset(), id: String(index) }));
  const { editor, saved } = await show({}, presets);
  await button('Options').click();
  await page.getByRole('menuitem', { name: 'Add subtitles' }).click();
  await page.getByRole('textbox', { name: 'Font color' }).fill('f0a');
  // Closes the settings, after which the user must still be able to save the changed style.
  await button('Close').click();
  await button('Options').click();
  await page.getByRole('menuitem', { name: 'Customize captions' }).click();
  await page.getByRole('textbox', { name: 'Preset name' }).click();
  await userEvent.keyboard(' {Enter}');
  expect(editor.getDocument()).toMatchObject({ showSubtitles: true, activeSubtitlePreset: { color: '#FF00AA' } });
  expect(saved).toMatchObject(names.map((name) => ({ name, color: '#FF00AA' })));
});

test('the end of a transcript is announced, each time', async () => {
  installFakePageBridge({
    extractTranscriptAudio: () => '/tmp/a.wav',
    transcriptGenerate: () => new TextEncoder().encode(JSON.stringify(TRANSCRIPT)),
    deleteFilePath: () => {},
  });
  const { editor } = await show({ transcriptData: null });
  const announcement = page.getByText('The transcript is ready.');
  await page.getByRole('button', { name: /Generate/ }).click();
  await expect.element(announcement).toBeInTheDocument();
  const first = announcement.element();
  // Takes the transcript away without the panel's own command, which brings back the prompt for a
  // second run.
  editor.edit((document) => ({ ...document, transcriptData: null }));
  await page.getByRole('button', { name: /Generate/ }).click();
  // VoiceOver reads a repeated message only if its element is new.
  await expect.poll(() => announcement.element()).not.toBe(first);
});
