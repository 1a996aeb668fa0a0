/*
 * Tests where a voiceover lands on the track and what happens to its sound and camera afterwards.
 * The first tables call the placement functions on a fixed document with three clips. The later
 * tests run real document edits one after another on a sample editor and compare the ranges that
 * result, so each expectation builds on the edits above it.
 */
import { expect, test } from 'vitest';
import { moveVoiceover, removeVoiceover, updateAudioTrack } from '../document/audio-edits';
import { removeCameraSegment } from '../document/camera-edits';
import { addCard, updateCard } from '../document/card-edits';
import { deleteSegment, splitSegment, updateSegment } from '../document/segment-edits';
import { hasAudioTrack } from '../editor/editor-state';
import { canTranscribe } from '../inspector/choose-panel';
import { rangesOf } from '../testing/sample-editor';
import { editorWith } from '../transcript/testing/transcripts';
import { addVoiceover, findFreeStart, fitTake } from './place-take';

/**
 * The id is derived from the start time, so the tests below can address the clip that starts at 1
 * as "at 1", even after it has moved.
 */
const clip = (startTime: number, endTime: number) => ({ id: `at ${startTime}`, audioUrl: 'voice', startTime, endTime });
/**
 * The clips are out of order on purpose, because `findFreeStart` has to sort them before it can
 * step from one to the next.
 */
const withClips = editorWith(null, { voiceoverSegments: [clip(4.05, 6), clip(2, 4), clip(18, 19.95)] }).getDocument();

// A start at 3 lies in the clip 2–4 and moves to 4.1, which lies in the clip 4.05–6 and moves on
// to 6.1. The end of a clip counts as free, so 6 stays. From 19, the gap after the last clip would
// give 20.05, which is limited to the end of the video at 20.
test.each([
  [1, 1],
  [3, 6.1],
  [6, 6],
  [19, 20],
])('a take that is asked for at %d begins at %d', (wanted, start) => {
  expect(findFreeStart(withClips, wanted)).toBeCloseTo(start);
});

// The next clip starts at 2. From 1.97 only 0.03 s are left, less than the shortest voiceover of
// 0.05 s, so the take keeps its own end. From 1.995 only 0.005 s are left, below the least room of
// 0.01 s, so `fitTake` returns null.
test.each([
  ['ends at the next clip', 1, 3, 2],
  ['lasts a moment at least', 1, 1, 1.05],
  ['may be shorter where there is no room', 1.97, 1.99, 1.99],
  ['is dropped when nothing is left', 1.995, 3, undefined],
])('a take %s', (_fact, startTime, endTime, expected) => {
  expect(fitTake(withClips, { startTime, endTime })?.endTime).toBe(expected);
});

test('a voiceover makes a silent recording heard, but gives it no words to transcribe', () => {
  const editor = editorWith(null, { hasRecordedAudio: false, audioTrackEnabled: false, videoSourcePaths: ['/a.mp4'] });
  editor.edit((document) => addVoiceover(document, clip(1, 9), null));
  expect([hasAudioTrack(editor.getState()), canTranscribe(editor.getDocument())]).toEqual([true, false]);
});

test.each([true, false])('without its last voiceover, a recording sounds as before (%s)', (hasRecordedAudio) => {
  const editor = editorWith(null, { hasRecordedAudio, audioTrackEnabled: hasRecordedAudio });
  // Read before the voiceover is added, so that the volume of 30 set next must be gone once the
  // last voiceover is removed.
  const { audioTrackSettings } = editor.getDocument();
  editor.edit((document) => updateAudioTrack(addVoiceover(document, clip(1, 9), null), { volume: 30 }));
  editor.edit((document) => removeVoiceover(document, 'at 1', false));
  expect(hasAudioTrack(editor.getState())).toBe(hasRecordedAudio);
  expect(editor.getDocument().audioTrackSettings).toEqual(audioTrackSettings);
});

test('the camera stays with the voice across cuts and title cards, when the clip moves and when the video does', () => {
  // Source seconds 4 to 6 are cut out, so the timeline runs straight from source 4 to source 6.
  const spans = [
    [0, 2],
    [2, 4],
    [6, 8],
    [8, 20],
  ] as const;
  const videoSegments = spans.map(([startTime, endTime]) => ({ id: `from ${startTime}`, startTime, endTime }));
  const editor = editorWith(null, { videoSegments });
  // Start and end are times in the source video, while the last number is the time within the
  // camera's own recording.
  const readCamera = () =>
    editor
      .getDocument()
      .cameraSegments.map((each) => `${each.startTime}-${each.endTime} from ${each.recordingStartTime}`);
  const addShortCard = (id: string, slot: number) =>
    editor.edit((document) => updateCard(addCard(document, { id, slot }), id, { duration: 1 }));
  addShortCard('card', 3);

  editor.edit((document) => addVoiceover(document, clip(1, 9), 'camera'));
  // The clip covers 1–9 on the timeline: source 1–4, source 6–8, the card for one second, then
  // source 8–10. The camera's recording runs on under the card, so the last part starts at 6
  // instead of 5.
  expect(readCamera()).toEqual(['1-4 from 0', '6-8 from 3', '8-10 from 6']);
  editor.edit((document) => moveVoiceover(document, 'at 1', { startTime: 6.5, endTime: 9 }));
  // Only the start of the clip was trimmed. The card ends at 7 on the timeline, six seconds after
  // the voice originally began, so the camera resumes from 6.
  expect(readCamera()).toEqual(['8-10 from 6']);
  editor.edit((document) => deleteSegment(document, 'from 0'));
  expect(readCamera()).toEqual(['8-10 from 6']);

  editor.edit((document) => moveVoiceover(splitSegment(document, 10), 'at 1', { startTime: 6, endTime: 8.5 }));
  // The length of 2.5 s is unchanged, so this moves the whole clip. It still begins 5.5 s into the
  // recording, now over source 9.
  expect(readCamera()).toEqual(['9-11.5 from 5.5']);
  addShortCard('card amid the camera', 3);
  // The card splits the camera at source 10 and uses up one second of the recording, from 6.5 to
  // 7.5.
  expect(readCamera()).toEqual(['9-10 from 5.5', '10-10.5 from 7.5']);
});

test('the camera goes over to the next footage when that under it is trimmed or deleted, but a deleted part stays away', () => {
  const videoSegments = [
    { id: 'a', startTime: 0, endTime: 5 },
    { id: 'b', startTime: 5, endTime: 10 },
    { id: 'c', startTime: 10, endTime: 20 },
  ];
  const editor = editorWith(null, { videoSegments });
  const readCamera = () => rangesOf(editor.getDocument().cameraSegments);
  editor.edit((document) => addVoiceover(document, clip(5, 10), 'camera'));
  editor.edit((document) => updateSegment(document, 'b', { endTime: 8 }));
  // Trimming leaves three seconds of footage under the five-second voice, so the remaining two go
  // to the start of the next segment.
  expect(readCamera()).toEqual([
    [5, 8],
    [10, 12],
  ]);
  const { id } = editor.getDocument().cameraSegments[1]!;
  const whole = editor.getDocument();
  editor.edit((document) => removeCameraSegment(document, id));
  // This trim lays the camera out again, which must not bring back the part that was removed by
  // hand.
  editor.edit((document) => updateSegment(document, 'c', { endTime: 18 }));
  expect(readCamera()).toEqual([[5, 8]]);

  // Goes back to before the removal, since a removed part would otherwise stay away here too.
  editor.restoreDocument(whole);
  editor.edit((document) => deleteSegment(document, 'b'));
  expect(readCamera()).toEqual([[10, 15]]);
});
