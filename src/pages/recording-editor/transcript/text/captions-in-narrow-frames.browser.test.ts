/*
 * Checks how the aspect ratio and the chosen font size affect captions. Each case builds an editor
 * with spoken words and reads the captions and the shown size from its document. It needs a real
 * browser, because the font is loaded through the page.
 */
import { beforeAll, expect, test } from 'vitest';
import { editorWith, say, transcriptOf } from '../testing/transcripts';
import { getShownSubtitlePreset, getSubtitleCaptions } from './derived-text';

// Returns the promise, so that the tests wait for the font.
beforeAll(() => document.fonts.load('700 20px Inter'));

const SENTENCE = 'we have built a thing that you can use every day at home';

/** Returns the font size and the text of the captions. */
function show(sentence: string, aspectRatio: '9:16' | '16:9', fontSize: number) {
  const editor = editorWith(transcriptOf(say(sentence, 0)), { showSubtitles: true });
  editor.edit((project) => ({
    ...project,
    settings: { ...project.settings, video: { ...project.settings.video, aspectRatio } },
    activeSubtitlePreset: { ...project.activeSubtitlePreset, fontSize },
  }));
  const captions = getSubtitleCaptions(editor.getDocument()).map(({ lines }) => lines.flat().map(({ text }) => text));
  return { fontSize: getShownSubtitlePreset(editor.getDocument()).fontSize, captions };
}

test.each([48, 96, 140])(
  'in a vertical video, captions have the chosen size of %d, and fewer words if needed',
  (size) => {
    const { fontSize, captions } = show(SENTENCE, '9:16', size);
    expect(fontSize).toBe(size);
    expect(captions.flat().join(' ')).toBe(SENTENCE);
    // The wide frame is the reference: its first caption has five words at each size.
    const [first] = show(SENTENCE, '16:9', size).captions;
    expect(first).toHaveLength(5);
    if (size > 48) expect(captions[0]!.length).toBeLessThan(5);
  },
);

test('only a word that is wider than the frame makes the captions smaller, and the others then take more words', () => {
  const large = show(`${SENTENCE} immediately`, '9:16', 140);
  expect(large.fontSize).toBeLessThan(100);
  // Choosing the reduced size directly must give the same captions, so the words are distributed
  // by the reduced size, not by 140.
  expect(large).toEqual(show(`${SENTENCE} immediately`, '9:16', large.fontSize));
});
