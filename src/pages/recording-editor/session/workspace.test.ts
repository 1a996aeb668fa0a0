/*
 * Checks that the blob of a removed voiceover can be read while the redo history or the clipboard
 * still holds it, and no longer after that.
 */
import { expect, test } from 'vitest';
import { SAMPLE_FILES, SAMPLE_LAUNCH } from './testing/sample-work';
import { createSessionBench } from './testing/session-bench';

test('a removed voiceover stays in memory for as long as Redo or Paste can bring it back', async () => {
  const bench = createSessionBench(SAMPLE_FILES);
  const { editor, session, change } = await bench.open(SAMPLE_LAUNCH);
  const [cut, undone] = ['cut', 'undone'].map((id, index) => ({
    id,
    audioUrl: URL.createObjectURL(new Blob([id])),
    startTime: index,
    endTime: index + 1,
  }));
  // A URL that can't be read yields an empty list, which flat() drops, so only the ids of live
  // blobs remain.
  const listPlayable = async () =>
    (await Promise.all([cut!, undone!].map(({ audioUrl }) => bench.readText(audioUrl).catch(() => [])))).flat();

  change({ voiceoverSegments: [cut!, undone!] });
  session.undo();
  const { audioTrackSettings: settings } = editor.getDocument();
  editor.setView({ copiedTimelineItem: { kind: 'voiceover', clip: cut!, settings, cameras: [], deletedParts: [] } });
  await Promise.resolve();
  expect(await listPlayable()).toEqual(['cut', 'undone']);
  // A new edit ends the chance to redo, which leaves 'undone' without a holder. The clipboard
  // still holds 'cut'.
  change({ cropRegion: { x: 0, y: 0, width: 0.5, height: 0.5 } });
  expect(await listPlayable()).toEqual(['cut']);
  editor.setView({ copiedTimelineItem: null });
  await Promise.resolve();
  expect(await listPlayable()).toEqual([]);
});
