/*
 * Runs the transcript actions against a thirteen-second sample video and compares the edited
 * document, in short readable form, with what should be left of it. Each test builds its editor
 * with `setUp`, which connects the undo history and the transcript follower before it hands out
 * the actions. Edits then go through the actions or straight through `editor.edit`, and the result
 * is read back as source ranges with title cards, as transcript rows or as fields of the document.
 * Deletions finish on timers, so a test sees their end state after it has run the fake timers. The
 * generation tests hold back the answers of the page bridge to choose the order in which they
 * arrive.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { installFakePageBridge } from '#page-services/testing/fake-page-bridge';
import { sortByStartTime } from '#render-model/timeline/segment-sources';
import { getActions } from '../actions/editor-actions';
import { setCameraHidden } from '../document/camera-edits';
import { addCard } from '../document/card-edits';
import { cropVideo } from '../document/crop-edits';
import { skipCut } from '../document/derived';
import { createRecordingProject, type RecordingProjectState as Project } from '../document/recording-project';
import { moveSegment, setSegmentPadding, splitSegment, updateSegment } from '../document/segment-edits';
import type { Editor } from '../editor/editor';
import { hasAudioTrack } from '../editor/editor-state';
import { createEditHistory } from '../session/history/edit-history';
import { appendClip } from '../session/project/append-clip';
import { type Range, rangesOf } from '../testing/sample-editor';
import { addVoiceover } from '../voiceover/place-take';
import { followTranscript } from './follow-transcript';
import { editorWith, readRows, say, transcriptOf } from './testing/transcripts';
import { getMutedWordIds, getSubtitleCaptions, getTranscriptView } from './text/derived-text';
import { getTranscriptActions } from './transcript-actions';

// Vitest hoists this call above the imports, so the replacement is in place before the editor
// modules load. In the generation tests, extraction fails for silent and broken files alike, and
// this answer is what tells the two apart.
vi.mock('#export-engine/sources/has-sound-track', () => ({
  hasSoundTrack: async (url: string) => !url.includes('silent'),
}));

/** Thirteen seconds with paragraphs that begin at 1, 3, 5 and 11 seconds. */
const TRANSCRIPT = transcriptOf(say('a b uh c', 1), say('d e f g', 3), say('h i j k', 5), say('p q r s', 11));
/**
 * The camera recording is half a second ahead of the video: a piece that begins at 1.75 in the
 * source must begin at 2.25 in the camera file. A piece that lost this offset would show up in
 * `recordingStartTime`.
 */
const CAMERA = {
  id: 'camera',
  videoUrl: 'camera.mp4',
  startTime: 0,
  endTime: 13,
  originalStartTime: 0,
  originalEndTime: 13,
  recordingStartTime: 0.5,
};

/**
 * Sums such as 1.25 + 0.04 carry floating-point errors. Converting back to a number also drops
 * trailing zeros, so that 3.00 reads as 3 in the expected strings.
 */
const round = (seconds: number) => Number(seconds.toFixed(2));

/** Returns the parts of the source and the ids of title cards in the order of play. */
function readOutput(editor: Editor): string {
  // A clip without source times shows the footage at its own times, hence the defaults. They refer
  // to `startTime` and `endTime`, which must therefore come first in the destructuring.
  const { sortedSegments, validFillerBlocks } = editor.getTimeMaps();
  // The `sequenceIndex` of a card is the number of clips in front of it. With two clips, 0 is
  // before the first, 1 between them and 2 behind the last, which is why the slot after the last
  // clip is read separately.
  const cardsAt = (slot: number) => validFillerBlocks.filter((card) => card.sequenceIndex === slot).map(({ id }) => id);
  return [
    ...sortedSegments.flatMap(({ startTime, endTime, sourceStartTime = startTime, sourceEndTime = endTime }, slot) => [
      ...cardsAt(slot),
      `${round(sourceStartTime)}-${round(sourceEndTime)}`,
    ]),
    ...cardsAt(sortedSegments.length),
  ].join(' ');
}

/**
 * Shared by all tests of the file and not emptied between them. A test that plays a focus event
 * has to take the last entry, which belongs to the newest editor.
 */
const focusListeners: (() => void)[] = [];

/**
 * `pieces` replaces parts of the sample document and `bridge` replaces answers of the page bridge.
 * Both the bridge and the stubbed `addEventListener` must be in place before the editor is created
 * and followed, because the code under test may use them from then on.
 */
function setUp(pieces: Partial<Project> = {}, bridge: Parameters<typeof installFakePageBridge>[0] = {}) {
  installFakePageBridge({ transcriptInstalled: () => false, ...bridge });
  vi.stubGlobal('addEventListener', (type: string, listener: () => void) => {
    if (type === 'focus') focusListeners.push(listener);
  });
  const editor = editorWith(TRANSCRIPT, pieces);
  const history = createEditHistory(editor);
  history.restart();
  followTranscript(editor, { history, onSaved: () => () => {} });
  const actions = getTranscriptActions(editor);
  // Must match the ids that `getParagraphs` builds from the position of a paragraph and the id of
  // its first segment. This works because the sample sentences are more than 0.42 seconds apart,
  // so each one opens a paragraph of its own.
  const paragraphId = (index: number) => `para:${index}:s${index}`;
  // Word ids consist of the paragraph and the position in it. '0.1' is the second word of the
  // first paragraph, "b", which is spoken from 1.25 to 1.5.
  const selectWords = (...wordIds: string[]) => ({ selectionType: 'text' as const, paragraphId: '', wordIds });
  return {
    editor,
    history,
    actions,
    selectWords,
    // The view has a pause row where at least 1.2 seconds lie between paragraphs, as between 6 and
    // 11 here. Without these rows, the index of a row equals the index of its paragraph as long as
    // none is missing.
    rows: () => readRows(getTranscriptView(editor.getDocument())).filter((row) => row !== '(pause)'),
    recover: (index: number) => actions.recoverParagraph(paragraphId(index)),
    deleteParagraph(index: number) {
      // Four ids are passed even if the paragraph has fewer words. `getWordRanges` skips ids that
      // the view doesn't contain.
      const { wordIds } = selectWords(...[0, 1, 2, 3].map((word) => `${index}.${word}`));
      actions.deleteSelection({ selectionType: 'paragraph', paragraphId: paragraphId(index), wordIds });
      // Until the timers have run, the deleted words are still in the document as clips of their
      // own. Callers of this helper rely on the finished cut.
      vi.runAllTimers();
    },
  };
}

/**
 * `slot` counts the clips in front of the card at the time of the edit, so a step that splits a
 * clip first changes what the same number means.
 */
const withCard = (id: string, slot: number) => (document: Project) => addCard(document, { id, slot });
const splitAt = (time: number) => (document: Project) => splitSegment(document, time);

// With fake timers, a test can stop between the start of a deletion and its end, and undo steps
// can be separated without waiting. They have to be installed before `setUp` creates the editor.
beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

// The bounds leave open which moment of a caption is chosen. The second case starts exactly where
// a caption begins and must still move by at least 0.25 seconds, while the third is already inside
// a visible one, so both bounds equal its start.
test.each([
  ['moves on to the next caption', 0, 1.25, 3],
  ['leaves a caption that is still transparent', 3, 3.25, 4.5],
  ['stays where one shows', 3.2, 3.2, 3.2],
  ['goes back to the last', 12.9, 11, 12.5],
])('when the caption settings open, the playhead %s', (_fact, from, earliest, latest) => {
  const { editor, actions } = setUp();
  const { transport } = getActions(editor);
  transport.seekOverlay(from);
  actions.openCaptionSettings();
  const time = transport.getPlayheadVideoTime();
  expect(time).toBeGreaterThanOrEqual(earliest);
  expect(time).toBeLessThanOrEqual(latest);
});

test('Undo takes back a change of the captions alone, but brings none back for a transcript that is gone', () => {
  const { editor, history, actions } = setUp();
  const read = () => {
    const { showSubtitles, activeSubtitlePreset, videoSegments } = editor.getDocument();
    return [videoSegments.length, showSubtitles, activeSubtitlePreset.color, editor.getView().captionSettingsOpen];
  };
  // Lets a second pass after each change, so that the history takes it as a step of its own. The
  // two undos below depend on this: the first reverts the colour alone, the second the opening of
  // the settings.
  const settle = () => vi.advanceTimersByTime(1000);
  editor.edit(splitAt(2));
  settle();
  actions.openCaptionSettings();
  settle();
  actions.setSubtitlePreset({ ...editor.getDocument().activeSubtitlePreset, color: '#123456' });
  settle();
  history.undo();
  expect(read()).toEqual([2, true, '#FFFFFF', true]);
  history.undo();
  expect(read()).toEqual([2, false, '#FFFFFF', false]);
  // Redo turns the captions on again, so a caption step is in the history when the transcript
  // goes. Undo and Redo then pass over the history once more and must leave the captions off,
  // while the split into two clips remains.
  history.redo();
  actions.removeTranscript();
  history.undo();
  history.redo();
  expect(read()).toEqual([2, false, '#FFFFFF', false]);
});

describe('an edit by words', () => {
  test('deletes a word without touching the next, and is one undo step', () => {
    const { editor, history, actions, selectWords, rows } = setUp();
    actions.deleteSelection(selectWords('0.1'));
    // The word is first split off as a clip and disappears when the timers have run. The cut ends
    // at 1.5 although the sound of a word is given some extra time, because `getWordRanges` stops
    // at the start of the next word.
    expect(readOutput(editor)).toBe('0-1.25 1.25-1.5 1.5-13');
    vi.runAllTimers();
    expect([readOutput(editor), rows()[0]]).toEqual(['0-1.25 1.5-13', 'a uh c']);
    history.undo();
    // An empty undo history after one undo proves that splitting the word off and removing it were
    // not recorded separately.
    expect([readOutput(editor), editor.getView().canUndo]).toEqual(['0-13', false]);
  });

  test('is taken back by Undo while its words dissolve, and the step before it stays', () => {
    const { editor, history, actions, selectWords } = setUp();
    actions.deleteSelection(selectWords('0.1'));
    // Starting the second deletion completes the first. Undo therefore finds one finished step and
    // one in progress, and takes back the latter: "p" stays in the video and "b" stays cut.
    actions.deleteSelection(selectWords('3.0'));
    history.undo();
    vi.runAllTimers();
    expect(readOutput(editor)).toBe('0-1.25 1.5-13');
  });

  test('is finished before whatever needs the document as it will be, as a step of its own', () => {
    const { editor, history, actions, selectWords } = setUp();
    actions.deleteSelection(selectWords('0.1'));
    getActions(editor).segments.split(5);
    // A cut leaves a gap in the times of the video instead of moving later clips forward. Time 5
    // is therefore still second 5 of the source, not 5.25.
    expect(readOutput(editor)).toBe('0-1.25 1.5-5 5-13');
    vi.runAllTimers();
    history.undo();
    expect(readOutput(editor)).toBe('0-1.25 1.5-13');
  });

  test('spares what was moved between the selected words', () => {
    const { editor, actions, selectWords, rows } = setUp();
    editor.edit((document) => splitSegment(splitSegment(document, 2.5), 10));
    // The part from 10 to 13 now plays between "c" and "d". The two selected words are no longer
    // neighbours in time, so `getWordRanges` returns two ranges, and a single range from first to
    // last would have deleted "p q r s" as well.
    editor.edit((document) => moveSegment(document, { id: document.videoSegments[2]!.id, toIndex: 1 }));
    actions.deleteSelection(selectWords('0.3', '1.0'));
    vi.runAllTimers();
    expect(rows()).toEqual(['a b uh', 'e f g', 'h i j k', 'p q r s']);
  });

  test('cuts a word that the recogniser gave no time of its own, alone and with its paragraph', () => {
    // Start and end are equal, as the speech recognition sometimes returns them.
    // `ensureWordDurations` gives such a word 0.04 seconds and moves the start of the next one
    // accordingly.
    const withoutTime = (text: string, time: number) => [text, time, time] as const;
    const transcriptData = transcriptOf(
      [...say('and', 1), withoutTime('I', 1.25), ...say('saw', 1.25)],
      [withoutTime('I', 3), ...say('saw', 3)],
      say('it', 5),
    );
    const { editor, actions, selectWords, rows, deleteParagraph } = setUp({ transcriptData });
    actions.deleteSelection(selectWords('0.1'));
    deleteParagraph(1);
    // "I" gets 1.25 to 1.29, and its cut ends there because "saw" begins at 1.29. In the second
    // paragraph, the last word ends at 3.25 and no word follows closely, so the cut extends by the
    // 0.12 seconds of its tail to 3.37.
    expect([readOutput(editor), rows()]).toEqual(['0-1.25 1.29-3 3.37-13', ['and saw', '(deleted)', 'it']]);
  });

  test('never deletes the whole video', () => {
    // The only clip contains exactly the four words of the first paragraph, so deleting them would
    // leave nothing. The check by identity below shows that the document was not even replaced by
    // an equal copy.
    const { editor, deleteParagraph } = setUp({ videoSegments: [{ id: 'only', startTime: 1, endTime: 2 }] });
    const before = editor.getDocument();
    deleteParagraph(0);
    expect(editor.getDocument()).toBe(before);
  });

  test('takes along what else is left of a clip, but no other word, and recovery brings it back', () => {
    const { editor, actions, deleteParagraph, recover } = setUp({
      transcriptData: transcriptOf(say('a', 1), say('uh', 2), [
        ['I', 3, 3.06],
        ['uh', 3.06, 3.3],
      ]),
    });
    const cleanUp = (kind: 'silence' | 'filler') => {
      actions.cleanUp(kind);
      vi.runAllTimers();
      return readOutput(editor);
    };
    const quiet = cleanUp('silence');
    // 0.08 seconds of silence stay on each side of a word: "uh" from 2 to 2.25 keeps 1.92 to 2.33.
    // These margins are shorter than the 0.1 seconds that a remaining clip needs.
    expect(quiet).toBe('0-1.33 1.92-2.33 2.92-13');
    deleteParagraph(1);
    // The tail of "uh" would reach 2.37 but stops at the end of its clip, 2.33. The 0.08 seconds
    // before the word are too short to remain, so `addRemnants` deletes them too and the whole
    // clip goes.
    expect(readOutput(editor)).toBe('0-1.33 2.92-13');
    recover(1);
    expect(readOutput(editor)).toBe(quiet);
    editor.edit(splitAt(3));
    // Cutting the second "uh" from 3.06 to 3.42 leaves a clip of 0.06 seconds. It is shorter than
    // 0.1 but contains the word "I", and `addRemnants` keeps parts with words.
    expect(cleanUp('filler')).toBe('0-1.33 2.92-3 3-3.06 3.42-13');
  });

  test.each([
    ['ends with its clip', 4, '0-1.75 4-8'],
    ['sounds out in a clip that continues it', 2, '0-1.75 2.12-6'],
  ])('cuts a last word that %s', (_fact, sourceStartTime, expected) => {
    // "c" ends at 2, exactly where the first clip ends. If the next clip starts at source time 2,
    // the footage continues and the tail is cut up to 2.12. If it starts at 4, the sound has ended
    // with the first clip and the next one stays whole.
    const next = { id: 'next', startTime: 2, endTime: 6, sourceStartTime, sourceEndTime: sourceStartTime + 4 };
    const { editor, actions, selectWords } = setUp({
      videoSegments: [{ id: 'first', startTime: 0, endTime: 2 }, next],
    });
    actions.deleteSelection(selectWords('0.3'));
    vi.runAllTimers();
    expect(readOutput(editor)).toBe(expected);
  });

  test('mutes and unmutes only its words, which leave the captions', () => {
    const { editor, actions, selectWords } = setUp({ showSubtitles: true });
    const firstCaption = () => getSubtitleCaptions(editor.getDocument())[0]!.lines[0]!.map(({ text }) => text);
    actions.setSelectionMuted(selectWords('0.0', '0.1', '0.2'), true);
    actions.setSelectionMuted(selectWords('0.2'), false);
    expect([[...getMutedWordIds(editor.getDocument())], firstCaption()]).toEqual([
      ['0.0', '0.1'],
      ['uh', 'c'],
    ]);
  });

  test('removes silences and filler words, and every piece keeps its look, its camera and its cards', () => {
    const { editor, actions, rows } = setUp({ cameraSegments: [CAMERA], segmentPaddingById: { whole: 7 } });
    editor.edit(withCard('outro', 1));
    // The second cleanup starts before the timers have run, so it also covers a cleanup that
    // begins while another is still in progress.
    actions.cleanUp('silence');
    actions.cleanUp('filler');
    vi.runAllTimers();
    const { cameraSegments, segmentPaddingById } = editor.getDocument();
    // "uh" leaves the gap from 1.5 to 1.75, and the other three gaps are silences with margins of
    // 0.08 seconds. The card was behind a single clip and has to end up behind all five pieces.
    expect(readOutput(editor)).toBe('0-1.5 1.75-2.08 2.92-4.08 4.92-6.08 10.92-13 outro');
    expect(rows()).toEqual(['a b c', 'd e f g', 'h i j k', 'p q r s']);
    // Each piece of the camera starts half a second later in its own recording than the piece of
    // video does in the source: 1.75 gives 2.25 and 10.92 gives 11.42.
    expect(cameraSegments.map((each) => round(each.recordingStartTime))).toEqual([0.5, 2.25, 3.42, 5.42, 11.42]);
    expect(Object.values(segmentPaddingById)).toEqual([7, 7, 7, 7, 7]);
  });
});

describe('a recovered paragraph', () => {
  type Step = (document: Project) => Project;
  // A different speed prevents the recovered part from joining the clip before it. It can still
  // join the clip behind it, which gives 0-3 and 3-13.
  const faster: Step = (document) => updateSegment(document, document.videoSegments[0]!.id, { speed: 2 });
  // Moving a clip lays the clips end to end, so the gap of a deleted paragraph no longer exists
  // and recovery has to make room for it.
  const lastToFront: Step = (document) => moveSegment(document, { id: document.videoSegments.at(-1)!.id, toIndex: 0 });

  // The first list of steps runs before the paragraph is deleted and the second between deletion
  // and recovery. In the third case, the deletion removes 3 to 4.12 together with the borders at
  // which both cards stood. The split at 1 then shifts the slots by one, so the cards can't return
  // by their old slot numbers.
  test.each<[string, before: Step[], between: Step[], string]>([
    ['leaves a later title card where it was', [splitAt(10), withCard('card', 1)], [], '0-10 card 10-13'],
    ['keeps a cut with a card at its start', [splitAt(3), withCard('card', 1)], [], '0-3 card 3-13'],
    [
      'gets its own cards back, also after a split before it',
      [splitAt(3.5), withCard('one', 1), splitAt(4.12), withCard('two', 2)],
      [splitAt(1)],
      '0-1 1-3.5 one 3.5-4.12 two 4.12-13',
    ],
    ['leaves cards that were added since', [], [withCard('intro', 0), withCard('outro', 2)], 'intro 0-13 outro'],
    ['stays apart from a neighbour that has changed', [], [faster], '0-3 3-13'],
    ['makes room when a move has closed its gap', [splitAt(10)], [lastToFront], '10-13 0-10'],
  ])('%s', (_fact, before, between, expected) => {
    const { editor, deleteParagraph, recover, rows } = setUp();
    for (const step of before) editor.edit(step);
    deleteParagraph(1);
    expect(rows()[1]).toBe('(deleted)');
    for (const step of between) editor.edit(step);
    recover(1);
    expect(readOutput(editor)).toBe(expected);
    expect(rows()).toEqual(['a b uh c', 'd e f g', 'h i j k', 'p q r s']);
  });

  /** Returns the parts of the source that are blurred. */
  const listHidden = (editor: Editor): Range[] => {
    // Blurred areas use the times of the video, so each is limited to a clip and then shifted to
    // source time. If the clip from 10 to 13 plays first, an area from 0 to 2 reads as [10, 12].
    // The shift ignores speed, so it holds for steps that don't change it.
    const { blurOverlays, videoSegments } = editor.getDocument();
    const hidden = videoSegments.flatMap(({ startTime, endTime, sourceStartTime = startTime }) =>
      blurOverlays
        .filter((each) => each.startTime < endTime && each.endTime > startTime)
        .map(
          (each): Range => [
            round(Math.max(each.startTime, startTime) - startTime + sourceStartTime),
            round(Math.min(each.endTime, endTime) - startTime + sourceStartTime),
          ],
        ),
    );
    return hidden.sort(([one], [other]) => one - other);
  };

  const crop: Step = (document) => cropVideo(document, { x: 0.5, y: 0, width: 0.5, height: 1 });
  test.each<[string, area: Range, Step[], Range[]]>([
    ['', [2, 9], [], [[2, 9]]],
    [', also when it gets another place', [2, 9], [lastToFront], [[2, 9]]],
    [
      ', also when a move has parted the area',
      [2, 12],
      [lastToFront],
      [
        [2, 10],
        [10, 12],
      ],
    ],
    [', which lay on nothing else', [3.5, 4], [], [[3.5, 4]]],
    [
      ', which lay on nothing else, also in another place and when the video is cropped',
      [3.5, 4],
      [lastToFront, crop],
      [[3.5, 4]],
    ],
  ])('is hidden again by the blurred area that lay on it%s', (_fact, [startTime, endTime], between, expected) => {
    // With the areas from 3.5 to 4, the blur lies entirely inside the deleted stretch from 3 to
    // 4.12. No footage is left under it after the deletion, yet it must return with the paragraph.
    const blur = { id: 'blur', x: 0.5, y: 0, width: 0.25, height: 1, startTime, endTime };
    const { editor, deleteParagraph, recover } = setUp({ blurOverlays: [blur] });
    editor.edit(splitAt(10));
    deleteParagraph(1);
    for (const step of between) editor.edit(step);
    recover(1);
    const { blurOverlays, cropRegion } = editor.getDocument();
    expect(listHidden(editor)).toEqual(expected);
    // Cropping to the right half changes the coordinates as well. The left edge 0.5 becomes (0.5 -
    // 0.5) / 0.5 = 0, and the width 0.25 becomes 0.25 / 0.5 = 0.5. A recovered area must not
    // return with its old position in the uncropped picture.
    for (const { x, width } of blurOverlays) expect([x, width]).toEqual(cropRegion ? [0, 0.5] : [0.5, 0.25]);
  });

  // The deletion leaves three clips, 0-3, 4.12-10 and 10-13, so index 2 is the end.
  const firstToEnd: Step = (document) => moveSegment(document, { id: document.videoSegments[0]!.id, toIndex: 2 });
  test.each<[string, Step[]]>([
    ['the clip before it was moved away', [firstToEnd]],
    ['a title card had parted the area and another clip was moved', [withCard('card', 1), lastToFront]],
  ])('is hidden by a blurred area that was laid over its cut, also if %s', (_fact, between) => {
    const { editor, deleteParagraph, recover } = setUp();
    editor.edit(splitAt(10));
    deleteParagraph(1);
    // This area is added while 3 to 4.12 is cut out and spans that gap. The recovered footage must
    // be hidden as well, even if the clips on both sides of the gap have been separated in the
    // meantime.
    const blur = { id: 'blur', x: 0, y: 0, width: 1, height: 1, startTime: 2, endTime: 9 };
    editor.edit((document) => ({ ...document, blurOverlays: [blur] }));
    for (const step of between) editor.edit(step);
    recover(1);
    expect(listHidden(editor)).toEqual([
      [2, 3],
      [3, 4.12],
      [4.12, 9],
    ]);
  });

  test('keeps a zoom on the part of its place that the clip before it had taken', () => {
    const { editor, deleteParagraph, recover } = setUp();
    const { segments, zooms } = getActions(editor);
    deleteParagraph(1);
    // Extending the first clip to 4 brings back part of the deleted stretch without a recovery.
    // The zoom covers this part, and the recovered paragraph must take over the place without
    // shortening it.
    segments.update(editor.getDocument().videoSegments[0]!.id, { endTime: 4 });
    zooms.add({ startTime: 2.6, endTime: 4 });
    recover(1);
    expect(rangesOf(editor.getDocument().zoomPoints)).toEqual([[2.6, 4]]);
  });

  test('can be played and stays hidden behind a short clip that was appended where the video ended', () => {
    const blur = { id: 'blur', x: 0, y: 0, width: 0.5, height: 1, startTime: 4, endTime: 13 };
    const { editor, deleteParagraph, recover } = setUp({ videoSources: ['video.mp4'], blurOverlays: [blur] });
    for (const index of [2, 3]) deleteParagraph(index);
    for (const { id } of editor.getDocument().videoSegments.slice(1)) getActions(editor).segments.remove(id);
    // The area is widened after the deletion. The recovered part is expected with the new width of
    // 1 and not with the 0.5 that it had when it was cut.
    getActions(editor).overlays.blur.resize('blur', { x: 0, y: 0, width: 1, height: 1 });
    const videoSegments = [{ id: 'outro', startTime: 0, endTime: 0.5 }];
    const outro = { ...createRecordingProject(), videoSources: ['outro.mp4'], videoSegments };
    editor.edit((document) => appendClip(document, outro));
    recover(3);
    expect(readOutput(editor)).toBe('0-5 0-0.5 11-12.12');
    // The recovered clip keeps the times 11 to 12.12, so 12 lies inside it and the playhead stays
    // where it was sent.
    expect(getActions(editor).transport.seek(12)).toBe(12);
    expect(editor.getDocument().blurOverlays.map(({ startTime, width }) => [startTime, width])).toEqual([
      [4, 1],
      [11, 1],
    ]);
  });

  test.each<[string, Step[], number[]]>([
    ['', [], [3.5, 9]],
    // If the paragraph is restored in another place, the voiceovers keep their times, and so lie over other footage.
    [', also when it gets another place', [lastToFront], [0, 6]],
  ])('leaves the voiceovers and their cameras over their pictures%s', (_fact, between, pictures) => {
    const { editor, deleteParagraph, recover } = setUp();
    editor.edit(splitAt(10));
    for (const startTime of [3.5, 9]) {
      const clip = { id: `at ${startTime}`, audioUrl: 'voice', startTime, endTime: startTime + 1 };
      editor.edit((document) => addVoiceover(document, clip, 'take.mp4'));
    }
    deleteParagraph(1);
    for (const step of between) editor.edit(step);
    recover(1);
    const maps = editor.getTimeMaps();
    const { voiceoverSegments, cameraSegments } = editor.getDocument();
    // Converts each start from the timeline to the time axis of the document, on which the camera
    // clips below are compared, and then to the picture that shows there.
    const starts = voiceoverSegments.map(({ startTime }) =>
      skipCut(editor.getDocument(), maps.timelineToSourceTime(startTime)),
    );
    expect(starts.map((time) => round(maps.videoToRecordingTime(time)))).toEqual(pictures);
    expect(cameraSegments.map(({ startTime }) => round(startTime))).toEqual(starts.map(round));
  });

  test("leaves a voiceover's camera hidden for the words for which it was hidden", () => {
    const { editor, deleteParagraph, recover } = setUp();
    const clip = { id: 'voice', audioUrl: 'voice', startTime: 0, endTime: 10 };
    editor.edit((document) => addVoiceover(document, clip, 'take.mp4'));
    // Splitting the video every second also splits the camera of the voiceover, so that each
    // second can be hidden separately. Those that start at 1, 3, 5, 7 and 9 are hidden, five
    // seconds in total.
    for (let time = 1; time < 12; time += 1) editor.edit(splitAt(time));
    for (const { id, startTime } of editor.getDocument().cameraSegments) {
      editor.edit((document) => setCameraHidden(document, id, startTime % 2 === 1));
    }
    const readCamera = () => {
      const { cameraSegments, hiddenCameraSegmentIds } = editor.getDocument();
      return sortByStartTime(cameraSegments).map(({ id, startTime, endTime }) => ({
        startTime: round(startTime),
        endTime: round(endTime),
        isHidden: hiddenCameraSegmentIds.includes(id),
      }));
    };
    const sumHidden = () =>
      round(
        readCamera().reduce((sum, { startTime, endTime, isHidden }) => (isHidden ? sum + endTime - startTime : sum), 0),
      );
    const [before, hiddenSeconds] = [readCamera(), sumHidden()];
    deleteParagraph(1);
    // The voiceover goes on over the remaining footage, so its camera has to be hidden for as many
    // seconds as before, although one of the hidden seconds lay over the deleted paragraph.
    expect(sumHidden()).toBe(hiddenSeconds);
    recover(1);
    expect(readCamera()).toEqual(before);
  });

  test('is one with its neighbours again, camera and settings included, in whatever order they return', () => {
    const { editor, deleteParagraph, recover } = setUp({ cameraSegments: [CAMERA] });
    editor.edit((document) => setSegmentPadding(document, 'whole', 7));
    // Deletes both paragraphs first and then recovers them in the same order. The first recovery
    // therefore happens while the next paragraph is still missing, and the second has to close the
    // last gap.
    for (const act of [deleteParagraph, recover]) for (const index of [1, 2]) act(index);
    const { cameraSegments, segmentPaddingById, deletedTranscriptMarkers } = editor.getDocument();
    expect(readOutput(editor)).toBe('0-13');
    // Any id is accepted, because joining the pieces may keep a different one. Everything else,
    // including the offset into the camera recording, must be as before the deletions.
    expect(cameraSegments).toEqual([{ ...CAMERA, id: expect.any(String) }]);
    expect([Object.values(segmentPaddingById), deletedTranscriptMarkers]).toEqual([[7], []]);
  });
});

test('sound that was removed stays so after a voiceover and in a recovered paragraph, and has no captions', () => {
  const { editor, deleteParagraph, recover } = setUp({ showSubtitles: true, audioTrackEnabled: true });
  const { audio } = getActions(editor);
  const show = () => [hasAudioTrack(editor.getState()), getSubtitleCaptions(editor.getDocument()).length > 0];
  deleteParagraph(1);
  expect(show()).toEqual([true, true]);
  audio.select(editor.getDocument().videoSegments[0]!.id);
  // The same action is called twice with different effects, which the loop values name. This needs
  // the deletion above, as there has to be a second segment that still has sound after the first
  // press.
  for (const _press of ['mutes the first segment', 'removes all']) audio.removeSelectedTrack();
  expect(show()).toEqual([false, false]);
  const clip = { id: 'voice', audioUrl: 'voice', startTime: 0, endTime: 5 };
  editor.edit((document) => addVoiceover(document, clip, null));
  // The voiceover brings back an audio track, but the sound of the recording stays removed, so no
  // captions may appear for it.
  expect(show()).toEqual([true, false]);
  audio.remove('voice');
  recover(1);
  expect([...show(), readOutput(editor)]).toEqual([false, false, '0-13']);
});

describe('generation', () => {
  function setUpGeneration() {
    const calls: string[] = [];
    const answers: Record<string, (value: never) => void> = {};
    // Records the call and returns a promise that stays open until the test answers it by name. A
    // later call of the same name replaces the stored resolver, so the latest one gets the answer.
    const held =
      <Value>(name: string) =>
      (argument?: unknown) => {
        calls.push(`${name} ${argument ?? ''}`.trim());
        return new Promise<Value>((resolve) => Object.assign(answers, { [name]: resolve }));
      };
    const bridge = {
      extractTranscriptAudio: held<string>('extract'),
      transcriptGenerate: held<Uint8Array>('generate'),
      transcriptCancel: held<void>('cancel'),
      deleteFilePath: (file: string) => void calls.push(`delete ${file}`),
    };
    const answer = (name: string, value?: unknown) => {
      answers[name]!(value as never);
      // Advancing by zero milliseconds lets the code behind the resolved promise run up to its
      // next wait, so that `calls` is current when the test goes on.
      return vi.advanceTimersByTimeAsync(0);
    };
    return { ...setUp({}, bridge), calls, answer };
  }
  const encode = (value: unknown) => new TextEncoder().encode(JSON.stringify(value));
  const OTHER = encode(transcriptOf(say('other', 1)));

  test('a cancel during extraction leaves the main process alone, which may work for another window', async () => {
    const { editor, actions, calls, answer } = setUpGeneration();
    void actions.generate();
    actions.cancelGeneration();
    await answer('extract', 'a.wav');
    expect([calls, editor.getView().transcriptProgress]).toEqual([['extract /video.mp4', 'delete a.wav'], null]);
  });

  test('a new run waits for the old job to end, and Undo brings no old corrections into its result', async () => {
    const { editor, history, actions, calls, answer, rows } = setUpGeneration();
    actions.correctWords(['0.0'], ' x ');
    await vi.advanceTimersByTimeAsync(0);
    editor.edit(splitAt(9));
    void actions.generate();
    await answer('extract', 'a.wav');
    void actions.generate();
    await answer('extract', 'b.wav');
    await answer('generate', encode(transcriptOf()));
    // The second run has extracted its sound, but "generate b.wav" is not among the calls yet. It
    // has to wait until the cancellation is answered, even though the old job has already returned
    // a result.
    expect(calls.slice(1)).toEqual(['generate a.wav', 'cancel', 'extract /video.mp4', 'delete a.wav']);
    await answer('cancel');
    await answer('generate', OTHER);
    // Takes back the split at 9. The new transcript has a word with the id '0.0' too, so a
    // restored correction would replace "other" by "x".
    history.undo();
    expect([rows(), editor.getDocument().transcriptWordEdits, calls.at(-1)]).toEqual([['other'], {}, 'delete b.wav']);
  });

  test.each<[string, string[], string[] | null]>([
    ['a silent clip costs the others no words', ['/silent.mp4', '/a.mp4', '/silent too.mp4', '/b.mp4'], ['1', '3']],
    ['a clip whose sound is unreadable is told', ['/broken.mp4', '/b.mp4'], null],
    ['a clip that was removed again may be unreadable', ['/a.mp4', '/broken.mp4', '/b.mp4'], ['0', '2']],
    ['a silent recording is told', ['/silent.mp4'], null],
  ])('%s', async (_fact, videoSourcePaths, sources) => {
    const spoken = transcriptOf(say('one', 1), say('two', 3));
    // The recogniser counts just the clips that it was given. With silent clips at 0 and 2, its
    // sources 0 and 1 are the clips 1 and 3 of the project, and the result has to be renumbered
    // accordingly.
    spoken.segments[1]!.anchor.sourceIndex = 1;
    const { editor, actions } = setUp(
      { videoSourcePaths, transcriptData: null },
      {
        extractTranscriptAudio: (file) => (/silent|broken/.test(file) ? Promise.reject(new Error('No.')) : file),
        transcriptGenerate: () => encode(spoken),
        deleteFilePath: () => {},
      },
    );
    await actions.generate();
    const heard = editor.getDocument().transcriptData?.segments.map(({ anchor }) => String(anchor.sourceIndex)) ?? null;
    expect([heard, editor.getView().error !== null]).toEqual([sources, sources === null]);
  });

  test('a model that another window has downloaded is noticed', async () => {
    let isInstalled = false;
    const { editor } = setUp({}, { transcriptInstalled: () => isInstalled });
    isInstalled = true;
    // Plays the return to this window. The installed state was false when the editor was set up
    // and has to be asked for again on focus.
    focusListeners.at(-1)!();
    await vi.advanceTimersByTimeAsync(0);
    expect(editor.getView().transcriptInstalled).toBe(true);
  });

  test('the result for a recording that is no longer open is dropped', async () => {
    const { editor, answer, calls } = setUpGeneration();
    editor.setView({ autoTranscriptGeneration: 0 });
    await answer('extract', 'a.wav');
    // Another recording counts as loaded from here on. The running job is cancelled and its file
    // deleted, and the late result must leave the very same transcript object in the document.
    editor.setView({ loadGeneration: 1 });
    await answer('generate', OTHER);
    expect(calls).toEqual(['extract /video.mp4', 'generate a.wav', 'cancel', 'delete a.wav']);
    expect(editor.getDocument().transcriptData).toBe(TRANSCRIPT);
  });
});
