/*
 * Runs the segment commands on sample editors and compares the resulting clips, cameras, cards,
 * selection and playhead with worked times. A sample is built from clip ranges in seconds. Its
 * clips get the ids "a", "b", "c" in order, and a split or a join puts new ids in their place. The
 * commands change the sample's one editor, so the steps of a test build on each other and their
 * order matters. Later tests cover the trim that waits in the editor's view and the undo steps
 * that result when another command applies it.
 */
import { expect, test } from 'vitest';
import { getPlaybackCursorData } from '../document/derived';
import { getConnectableCuts } from '../document/segment-joins';
import { createEditHistory } from '../session/history/edit-history';
import { createSampleEditor, type Range, rangesOf } from '../testing/sample-editor';
import { say, transcriptOf } from '../transcript/testing/transcripts';
import { getTranscriptActions } from '../transcript/transcript-actions';

type Sample = ReturnType<typeof createSampleEditor>;

/**
 * The clips adjoin and last 5, 4 and 3 seconds, so a length alone tells which clip stands where
 * after a move.
 */
const THREE: Range[] = [
  [0, 5],
  [5, 9],
  [9, 12],
];
/**
 * Gives start, end and the start within the camera's file, in the order of the document and not of
 * time. After a move, a clip that plays first can therefore be listed second.
 */
const readCameras = ({ project }: Sample) =>
  project().cameraSegments.map(({ startTime, endTime, recordingStartTime }) => [
    startTime,
    endTime,
    recordingStartTime,
  ]);

test('both halves of a split are like the whole, and joining them gives it back', () => {
  const sample = createSampleEditor([[0, 20]], { cameraOffset: 0.5 });
  const { segments, audio, camera, project, editor, segmentIds } = sample;
  // The marks are set before the split, because the test is about whether both halves inherit
  // them.
  segments.setPadding('a', 20);
  segments.setCursorHidden('a', true);
  audio.toggleMute('a');
  camera.toggleHidden(project().cameraSegments[0]!.id);
  sample.addCard(1, 'end');
  segments.select('a');
  // The calls run from left to right. A cut at 0 or 20 would leave an empty part and is refused,
  // so the clip is still whole when the cut at 8 is made.
  expect([segments.split(0), segments.split(20), segments.split(8)]).toEqual([false, false, true]);

  const expectMarks = (ids: string[]) =>
    expect(project()).toMatchObject({
      removedVideoAudioSegmentIds: ids,
      hiddenCursorSegmentIds: ids,
      segmentPaddingById: Object.fromEntries(ids.map((id) => [id, 20])),
      hiddenCameraSegmentIds: project().cameraSegments.map(({ id }) => id),
    });
  const [left, right] = segmentIds();
  expectMarks([left!, right!]);
  expect(editor.getSelection().selectedSegmentId).toBe(left);
  // The camera starts half a second after the screen, so the second half begins at 8 - 0.5 = 7.5
  // in the camera's file.
  expect(readCameras(sample)).toEqual([
    [0.5, 8, 0],
    [8, 20, 7.5],
  ]);
  // Slot 1 is now the cut between the halves. The card at the end has moved from slot 1 to slot 2,
  // since two clips precede it.
  sample.addCard(1, 'in the cut');
  expect(sample.readCards()).toEqual(['1:in the cut', '2:end']);

  segments.select(right!);
  segments.connect(left!, right!);
  // The id comes from the selection, which also proves that the selection went from the right half
  // to the joined clip. The join removes the card in the cut, and the end card returns to slot 1.
  expect(project().videoSegments).toEqual([
    { id: editor.getSelection().selectedSegmentId, startTime: 0, endTime: 20, speed: 1 },
  ]);
  expectMarks(segmentIds());
  expect([readCameras(sample), sample.readCards()]).toEqual([[[0.5, 20, 0]], ['1:end']]);
});

// Every row makes one side of a fresh cut differ from the other. In the row with a later split,
// the left side still ends at 7 and the right one begins at 8, so a second of footage is missing
// between them.
test.each<[string, (sample: Sample, leftId: string, rightId: string) => unknown]>([
  ['speed', ({ segments }, id) => segments.update(id, { speed: 2 })],
  ['speed on the right', ({ segments }, _leftId, id) => segments.update(id, { speed: 2 })],
  ['trim', ({ segments }, id) => segments.update(id, { endTime: 7 })],
  [
    'trim that a later split has forgotten',
    ({ segments }, id) => segments.update(id, { endTime: 7 }) && segments.split(3),
  ],
  ['padding', ({ segments }, id) => segments.setPadding(id, 0)],
  ['mute', ({ audio }, id) => audio.toggleMute(id)],
  ['camera look', ({ camera, project }) => camera.updateSettings(project().cameraSegments[0]!.id, { scale: 50 })],
  [
    'mirrored camera',
    ({ camera, project }) => camera.updateSettings(project().cameraSegments[0]!.id, { mirrored: true }),
  ],
])('a cut whose sides differ by a %s cannot be joined', (_what, change) => {
  const sample = createSampleEditor([[0, 20]], { cameraOffset: 0 });
  sample.segments.split(8);
  const [left, right] = sample.segmentIds();
  // The keys of the cuts end with the id of the clip on the right. It is checked before the change
  // as well, so that the later false can come from nothing but the change.
  const canJoin = () => [...getConnectableCuts(sample.project()).keys()].some((key) => key.endsWith(right!));
  expect(canJoin()).toBe(true);
  change(sample, left!, right!);
  expect(canJoin()).toBe(false);
});

test('a moved segment takes its footage, its camera and the card before it along', () => {
  const sample = createSampleEditor(THREE, { cameraOffset: 0 });
  sample.addCard(1, 'before b');
  sample.addCard(3, 'after c');
  sample.segments.move('b', 0);
  // "b" is four seconds long, so "a" moves from 0 to 4. "c" keeps its place, because the clips
  // before it last nine seconds in either order. The source times stay what they were.
  expect(sample.project().videoSegments).toMatchObject([
    { id: 'b', startTime: 0, endTime: 4, sourceStartTime: 5, sourceEndTime: 9, sourceTimelineStartTime: 5 },
    { id: 'a', startTime: 4, endTime: 9, sourceStartTime: 0 },
    { id: 'c', startTime: 9, endTime: 12, sourceStartTime: 9 },
  ]);
  expect(readCameras(sample)).toEqual([
    [4, 9, 0],
    [0, 4, 5],
    [9, 12, 9],
  ]);
  expect(sample.readCards()).toEqual(['0:before b', '3:after c']);

  // Puts "c" in front of the card that stands first. The card behind "c" comes along, so both
  // cards are then in slot 1, between "c" and "b".
  sample.segments.move('c', 0, sample.editor.getTimeMaps().validFillerBlocks[0]!.id);
  expect(sample.readCards()).toEqual(['1:before b', '1:after c']);
});

test('texts, pictures and the playhead keep their times when clips are moved, and so they do on Undo and Redo', () => {
  const sample = createSampleEditor([
    [0, 2],
    [4, 6],
    [6, 14],
    [14, 20],
  ]);
  const { segments, overlays, transport, editor, project } = sample;
  const history = createEditHistory(editor);
  history.restart();
  const addOverlay = (kind: 'text' | 'image', startTime: number, endTime: number) => {
    // A new overlay is placed at the playhead, so the playhead goes there first. The range that
    // the test needs is then set on the overlay added last.
    transport.seek(startTime);
    overlays[kind].addAtPlayhead();
    overlays[kind].update(project()[`${kind}Overlays`].at(-1)!.id, { startTime, endTime });
  };
  // Adds a title card that divides the second text once a clip is moved. The text then keeps its longest part, three
  // seconds.
  sample.addCard(2);
  addOverlay('text', 6, 8);
  addOverlay('text', 11, 15);
  addOverlay('image', 17, 20);
  transport.seek(15);
  const read = () => [
    rangesOf(project().textOverlays),
    rangesOf(project().imageOverlays),
    transport.getPlayheadOutputTime(),
    editor.store.getSnapshot().currentTime,
  ];
  const before = read();
  // Closes the step with the preparations. Without it, Undo would take back the overlays together
  // with the move.
  history.recordPendingStep();
  // The clips now play as a, b, d, c without the gap from 2 to 4, so times after it drop by 2: the
  // text at 6 to 8 goes to 4 to 6, and the playhead from 15 to 13. The second text would cover 9
  // to 13, but the card goes along with "c" to 10 and leaves 10 to 13. The output time stays 18,
  // which is 13 plus five seconds of the card.
  segments.move('c', 3);
  const moved = [
    [
      [4, 6],
      [10, 13],
    ],
    [[15, 18]],
    18,
    13,
  ];
  expect(read()).toEqual(moved);
  history.undo();
  expect(read()).toEqual(before);
  history.redo();
  expect(read()).toEqual(moved);
});

test('deleting a segment moves the playhead on, divides the camera and keeps the order of the cards', () => {
  const sample = createSampleEditor(THREE);
  const camera = { id: 'camera', videoUrl: 'camera.mp4', startTime: 0, endTime: 12, recordingStartTime: 1 };
  sample.editor.edit((document) => ({
    ...document,
    cameraSegments: [{ ...camera, originalStartTime: 0, originalEndTime: 12 }],
  }));
  // Puts two cards before "b" and two behind it. Once "b" is gone, both cuts are one, and the
  // cards must stand there in their old order.
  for (const [index, slot] of [1, 1, 2, 2].entries()) sample.addCard(slot, `${index}`);
  sample.transport.seek(5.5);
  sample.segments.remove('b');
  // The playhead was in the deleted clip, so it goes to the start of the next one at 9. The camera
  // loses the same four seconds, and its second part begins at 1 + 9 = 10 in its file.
  expect(sample.editor.store.getSnapshot().currentTime).toBe(9);
  expect(readCameras(sample)).toEqual([
    [0, 5, 1],
    [9, 12, 10],
  ]);
  expect(sample.readCards()).toEqual(['1:0', '1:1', '1:2', '1:3']);

  // No clip follows "c", so the playhead goes back to the end of "a". The last clip cannot be
  // deleted, which is why "a" is still there.
  sample.segments.remove('c');
  sample.segments.remove('a');
  expect([sample.segmentIds(), sample.editor.store.getSnapshot().currentTime]).toEqual([['a'], expect.closeTo(5, 2)]);
});

test('the camera stays with the voice through trims, and never begins before its first frame', () => {
  const sample = createSampleEditor([[0, 20]], { cameraOffset: 0.5 });
  const change = (patch: object) => {
    sample.segments.update('a', patch);
    return readCameras(sample);
  };
  // Ranges are in video time, which a change of speed leaves alone. A start at 2 means 2 - 0.5 =
  // 1.5 in the camera's file, and a start at 0 brings the camera back at 0.5, where its file
  // begins.
  expect(change({ speed: 2 })).toEqual([[0.5, 20, 0]]);
  expect(change({ endTime: 15 })).toEqual([[0.5, 15, 0]]);
  expect(change({ startTime: 2 })).toEqual([[2, 15, 1.5]]);
  expect(change({ startTime: 0, endTime: 20 })).toEqual([[0.5, 20, 0]]);
});

test('a split at the edge of a camera clip leaves no clip without a length', () => {
  // The border of the camera clips lies a billionth of a second behind the split. Cutting the
  // first clip at 8 would leave a piece of just that length.
  const edge = 8 + 1e-9;
  const clip = (id: string, startTime: number, endTime: number) => ({
    ...{ id, videoUrl: 'camera.mp4', startTime, endTime, recordingStartTime: startTime },
    ...{ originalStartTime: startTime, originalEndTime: endTime },
  });
  const sample = createSampleEditor([[0, 20]], { cameraSegments: [clip('one', 0, edge), clip('two', edge, 20)] });
  sample.segments.split(8);
  expect(rangesOf(sample.project().cameraSegments)).toEqual([
    [0, 8],
    [8, 20],
  ]);
});

test('a segment reaches no further than its file, also where the recording has room around it', () => {
  const sample = createSampleEditor(
    [
      [0, 8],
      [8, 20],
    ],
    { sourceDurations: [20] },
  );
  const { segments, project } = sample;
  // Asks for the whole recording. "b" holds the footage from 8, and the file ends at 20, so it
  // gets 12 seconds and no more.
  const reset = () => segments.update(sample.segmentIds()[0]!, { startTime: 0, endTime: project().duration });
  segments.move('b', 0);
  segments.remove('a');
  reset();
  expect(project().videoSegments).toMatchObject([{ startTime: 0, endTime: 12, sourceStartTime: 8, sourceEndTime: 20 }]);
});

test('after a split and a move, a trim leaves the neighbours alone, and a reset brings all of its footage back', () => {
  const sample = createSampleEditor(THREE, { cameraOffset: 0 });
  const { segments, project, segmentIds } = sample;
  const blur = {
    id: 'blur',
    startTime: 0,
    endTime: 5,
    x: 0,
    y: 0,
    width: 1,
    height: 1,
    pixelSize: 14,
    cornerRadius: 0,
  };
  sample.editor.edit((document) => ({ ...document, blurOverlays: [{ ...blur, animationStyle: 'none' }] }));
  segments.update('a', { startTime: 1, endTime: 3 });
  segments.split(2);
  segments.move('c', 0);
  segments.update('c', { endTime: 2.5 });
  // A trimmed clip keeps room for its trimmed footage. "c" has the room from 0 to 3 and the parts
  // of "a" have 3 to 5 and 5 to 8. The first part lacks its first second and plays from 4, the
  // second lacks its last two and ends at 6.
  const played = [
    [0, 2.5],
    [4, 5],
    [5, 6],
    [8, 12],
  ];
  expect([rangesOf(project().videoSegments), rangesOf(project().cameraSegments)]).toEqual([played, played]);

  for (const id of segmentIds()) segments.resetTrim(id);
  expect(project().videoSegments).toMatchObject([
    { startTime: 0, endTime: 3, sourceStartTime: 9 },
    { startTime: 3, endTime: 5, sourceStartTime: 0 },
    { startTime: 5, endTime: 8, sourceStartTime: 2, sourceEndTime: 5 },
    { startTime: 8, endTime: 12, sourceStartTime: 5 },
  ]);
  // After the trims are reset, the blur again covers the footage that it hid before.
  expect(rangesOf(project().blurOverlays)).toEqual([[3, 8]]);
});

/**
 * The baseline ends at 9, before the clip's own end at 10. The reset to 0 to 10 in the next test
 * shows that a proposal can widen the baseline but not cut it short.
 */
const TRIM = {
  segmentId: 'a',
  side: 'end',
  draftStartTime: 2,
  draftEndTime: 6,
  baselineStartTime: 0,
  baselineEndTime: 9,
} as const;
const TRIMMED: Range[] = [
  [2, 10],
  [12, 20],
];

const SECOND_WORD = { selectionType: 'text', paragraphId: 's0', wordIds: ['0.1'] } as const;

test('a trim that waits changes nothing until it is applied, and its reset brings the whole clip back', () => {
  const { segments, project, editor, transport } = createSampleEditor(TRIMMED);
  segments.requestTrim(TRIM);
  // While the trim waits, the playhead may enter footage outside the clip. When the trim is
  // applied, it must leave that and goes to the clip's start at 2.
  expect(transport.seek(1)).toBe(1);
  segments.updatePendingTrim({ draftEndTime: 7 });
  expect(rangesOf(project().videoSegments)[0]).toEqual([2, 10]);
  editor.finishPendingWork();
  expect([rangesOf(project().videoSegments)[0], editor.store.getSnapshot().currentTime]).toEqual([[2, 7], 2]);
  segments.requestTrim(TRIM);
  segments.resetTrim('a');
  expect([rangesOf(project().videoSegments)[0], editor.getView().pendingSegmentTrim]).toEqual([[0, 10], null]);
});

test.each<[string, (sample: Sample) => unknown]>([
  ['the selection of another clip', ({ segments }) => segments.select('b')],
  ['the end of the selection', ({ closePanel }) => closePanel()],
  ['crop mode', ({ crop }) => crop.toggle()],
  ['a new text', ({ overlays }) => overlays.text.addAtPlayhead()],
  ['a new title card', ({ cards }) => cards.addAtPlayhead()],
  ['a split', ({ segments }) => segments.split(4)],
  ['a new place of its clip', ({ segments }) => segments.move('a', 1)],
  ['the deletion of its clip', ({ segments }) => segments.remove('a')],
  ['the deletion of a word', ({ editor }) => getTranscriptActions(editor).deleteSelection(SECOND_WORD)],
])('%s applies the trim that waits, as an undo step of its own', (_what, command) => {
  const sample = createSampleEditor(TRIMMED, { transcriptData: transcriptOf(say('one two three', 3)) });
  const { segments, project, editor, transport } = sample;
  editor.setView({ prefersReducedMotion: true });
  const history = createEditHistory(editor);
  history.restart();
  transport.seek(4);
  segments.requestTrim(TRIM);
  command(sample);
  expect(editor.getView().pendingSegmentTrim).toBeNull();
  const before = [];
  // Goes back to the beginning and notes the clips before each undo. The last entry is therefore
  // the state after the first step, which must hold the trim alone. Two steps are the most there
  // may be, the trim and the command, and a command that only selects adds none.
  while (editor.getView().canUndo) {
    before.push(rangesOf(project().videoSegments));
    history.undo();
  }
  expect([before.at(-1), rangesOf(project().videoSegments)]).toEqual([[[2, 6], TRIMMED[1]], TRIMMED]);
  expect(before.length).toBeLessThanOrEqual(2);
});

test('the cursor jumps where its footage does not go on from that before, also once segments were moved', () => {
  const cursorData = { positions: [], discontinuityTimestamps: [3000] };
  const { segments, project } = createSampleEditor(THREE, { cursorData });
  const readJumps = () => getPlaybackCursorData(project())!.discontinuityTimestamps;
  segments.update('b', { startTime: 6 });
  // Jumps are in milliseconds of the recording. "b" now begins at 6 although "a" ends at 5, so
  // 6000 joins the 3000 that the recording already had.
  expect(readJumps()).toEqual([3000, 6000]);
  segments.move('a', 2);
  expect(readJumps()).toEqual([3000, 6000]);
  // "a" has the room from 7 to 12 after the move, so a start at 9 trims its first two seconds. Its
  // footage then begins at 2000 in the recording.
  segments.update('a', { startTime: 9 });
  expect([project().videoSegments.find(({ id }) => id === 'a')!.startTime, readJumps()]).toEqual([
    9,
    [2000, 3000, 6000],
  ]);
});
