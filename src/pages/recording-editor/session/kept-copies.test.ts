/*
 * Checks when closing the editor asks about losing work, and whether the question says that a
 * recording would be deleted. `openEditor` opens a session on a bench of sample files and adds
 * actions for exporting, renaming, deleting and closing. The tests change which of the user's
 * files still hold the current document and then call `askToClose`, which answers the question
 * with a refusal so that the same editor can be used again.
 */
import { expect, test } from 'vitest';
import type { ExportJobSnapshot } from '#contracts/export/export-job';
import { SAMPLE_FILES, SAMPLE_LAUNCH } from './testing/sample-work';
import { createSessionBench, video } from './testing/session-bench';

const CROP = { x: 0, y: 0, width: 0.5, height: 0.5 };

/** Opens an editor and returns functions for what a user does there. */
async function openEditor(payload: object | null = SAMPLE_LAUNCH, bench = createSessionBench(SAMPLE_FILES)) {
  const page = await bench.open(payload, {
    getDefaultProjectPath: () => '/Walk.lumarek',
    hideEditorUntilClosed() {},
  });
  const { session, bridge } = page;
  // Only reports that some export has finished at this path. Without the call to
  // `resolveAfterExport` the session can't connect the file with its own document, which is how an
  // export from another editor looks.
  const announceExport = (outputPath: string) =>
    bridge.push('export:job-update', { status: 'completed', outputPath } as ExportJobSnapshot);
  return {
    ...page,
    bench,
    announceExport,
    // The announcement has to come first. A finished export discards what was known about its
    // path, so announcing it afterwards would forget the copy that was just remembered. `isSaved`
    // is what the callback answers, and just the case with the failing project passes true.
    exportTo(filePath: string, isSaved = false) {
      announceExport(filePath);
      return session.resolveAfterExport(filePath, async () => isSaved);
    },
    change: (filePath: string, newFilePath: string | null) =>
      bridge.push('dashboard:file-changed', filePath, newFilePath),
    crop: () => page.change({ cropRegion: CROP }),
    /** Requests to close the editor. Returns the question that it asks, or null if it closes without one. */
    async askToClose(): Promise<{ deletesRecording: boolean } | null> {
      let question: { deletesRecording: boolean } | null = null;
      // The question appears while the close request is still pending, so it has to be answered
      // from a subscription. Awaiting the request first would never end.
      const stop = session.overlays.subscribe(() => {
        const { answerDiscard, deletesRecording } = session.overlays.getState();
        // The overlays also report changes that have no open question, such as the one after the
        // answer.
        if (!answerDiscard) return;
        question = { deletesRecording };
        answerDiscard(false);
      });
      // The request yields true if the editor may close and false after the refusal, so the result
      // has to agree with whether a question was seen.
      expect(await bridge.requestClose()).toEqual([question === null]);
      stop();
      return question;
    },
  };
}
type OpenEditor = Awaited<ReturnType<typeof openEditor>>;

// Each case begins after an export to `/Draft.mp4` that holds the whole document. `happen` is what
// follows, and the flag tells whether closing then asks.
test.each<[what: string, isAsked: boolean, happen: (editor: OpenEditor) => unknown]>([
  ['its export is there', false, () => {}],
  [
    'only a GIF is left',
    true,
    async ({ change, exportTo }) => {
      // The upper-case extension must be recognised too. Once the MP4 is deleted, the GIF alone
      // doesn't count as a copy of a recording.
      await exportTo('/Draft.GIF');
      change('/Draft.mp4', null);
    },
  ],
  ['its export was deleted', true, ({ change }) => change('/Draft.mp4', null)],
  ['its export was replaced by that of another editor', true, ({ announceExport }) => announceExport('/Draft.mp4')],
  ['its export was renamed', false, ({ change }) => change('/Draft.mp4', '/Walk.mp4')],
  [
    'its export was renamed and then deleted',
    true,
    ({ change }) => {
      change('/Draft.mp4', '/Walk.mp4');
      // Uses the new name, so the question comes only if the rename carried the remembered
      // document over to that path.
      change('/Walk.mp4', null);
    },
  ],
  [
    'one of two exports was deleted',
    false,
    async ({ change, exportTo }) => {
      await exportTo('/Better.mp4');
      change('/Draft.mp4', null);
    },
  ],
  [
    'only an export without the last edits is left',
    true,
    async ({ change, crop, exportTo }) => {
      // The crop is made between the two exports. `/Draft.mp4` lacks it, so deleting `/Better.mp4`
      // leaves no file that contains the last edit.
      crop();
      await exportTo('/Better.mp4');
      change('/Better.mp4', null);
    },
  ],
  [
    'its project could not be saved after the export',
    true,
    async ({ bridge, exportTo }) => {
      // The export itself succeeds. The question is still expected, so a finished video must not
      // hide that the project wasn't saved.
      bridge.answers.saveProject = () => Promise.reject(new Error('ENOSPC: no space left on device, write'));
      await exportTo('/Draft.mp4', true);
    },
  ],
  [
    'it has a project, and its export was deleted',
    false,
    async ({ session, change }) => {
      await session.save();
      change('/Draft.mp4', null);
    },
  ],
])('closing an exported recording when %s: a question is %j', async (_what, isAsked, happen) => {
  const editor = await openEditor();
  await editor.exportTo('/Draft.mp4');
  await happen(editor);
  expect((await editor.askToClose()) !== null).toBe(isAsked);
});

test('the question warns of the end of a recording, and not of a video or project that stays', async () => {
  const recording = await openEditor();
  expect(await recording.askToClose()).toEqual({ deletesRecording: true });
  await recording.session.save();
  // Makes the document differ from the saved project. There is unsaved work to ask about, but the
  // recording itself is kept by the project.
  recording.crop();
  expect(await recording.askToClose()).toEqual({ deletesRecording: false });

  const video = await openEditor({ ...SAMPLE_LAUNCH, isImported: true });
  video.crop();
  expect(await video.askToClose()).toEqual({ deletesRecording: false });
  // A GIF is enough for an imported video, because the user's own file still holds the full
  // footage.
  await video.exportTo('/Walk.gif');
  expect(await video.askToClose()).toBeNull();
  video.change('/Walk.gif', null);
  expect(await video.askToClose()).toEqual({ deletesRecording: false });
  // Takes back the crop, so the document equals the imported file again and nothing would be lost.
  video.session.undo();
  expect(await video.askToClose()).toBeNull();
  await video.exportTo('/Walk.gif');
  // Without its source file the imported video is treated like a recording. The GIF exported just
  // before no longer counts, and closing would delete the last full copy.
  video.change(SAMPLE_LAUNCH.videoFilePath, null);
  expect(await video.askToClose()).toEqual({ deletesRecording: true });
});

test('a dropped video without a file exists only in the editor', async () => {
  const { session, bridge, askToClose } = await openEditor(null);
  // Without a path there is no file of the user's to remember as the source, so the import is as
  // easily lost as a recording.
  bridge.answers.getPathForFile = () => null;
  await session.importVideoFiles([new File([video(7)], 'Walk.mov', { type: 'video/quicktime' })]);
  expect(await askToClose()).toEqual({ deletesRecording: true });
});
