/*
 * Tests what becomes of an editor while an export is being prepared: when its window hides,
 * whether it may close and how long its pictures stay readable. `askToClose` requests the close
 * and stops at the question about unsaved work. The tests then answer it, with a delayed promise
 * in place of the conversion where one is needed.
 */
import { expect, test, vi } from 'vitest';
import { rememberExportFailure, trackPreparation } from '../output/start/preparations';
import { SAVE_ERROR } from './session-errors';
import { createSampleWork, SAMPLE_FILES, SAMPLE_LAUNCH } from './testing/sample-work';
import { createDelay, createSessionBench, video } from './testing/session-bench';

async function askToClose() {
  const { bridge, session, editor } = await createSessionBench(SAMPLE_FILES).open(SAMPLE_LAUNCH, {
    hideEditorUntilClosed() {},
  });
  const stopVoiceover = vi.fn();
  session.onHiding(stopVoiceover);
  editor.store.setIsPlaying(true);
  const closing = bridge.requestClose();
  const answer = await vi.waitUntil(() => session.overlays.getState().answerDiscard);
  const isHidden = () => bridge.callsOf('hideEditorUntilClosed').length === 1;
  // `closing` is still pending and settles only after `answer` is called, so it is handed over
  // unawaited inside an object.
  return { closing, answer, isHidden, editor, stopVoiceover };
}

test.each([
  ['closes once the main process has it', () => {}, true],
  ['comes back when it fails', () => rememberExportFailure(SAVE_ERROR), false],
])('an editor that prepares an export hides and %s', async (_name, finish, closes) => {
  const { closing, answer, isHidden, editor, stopVoiceover } = await askToClose();
  const converted = createDelay();
  void trackPreparation(converted.promise.then(finish));
  // The window must stay visible until the question in it is answered.
  expect(isHidden()).toBe(false);
  answer(true);
  await vi.waitUntil(isHidden);
  expect([editor.store.getSnapshot().isPlaying, stopVoiceover.mock.calls.length]).toEqual([false, 1]);
  converted.resolve();
  await vi.runAllTimersAsync();
  expect(await closing).toEqual([closes]);
  expect(editor.getView().error).toBe(closes ? null : SAVE_ERROR);
});

test('an export that fails behind the question keeps the recording, and the editor that has to tell it', async () => {
  const { closing, answer, isHidden } = await askToClose();
  // Fails while the question is open and no preparation is running, so the close is refused
  // without hiding the window.
  rememberExportFailure();
  answer(true);
  expect([await closing, isHidden()]).toEqual([[false], false]);
});

test('while an export is prepared, its pictures stay and another video opens beside it', async () => {
  const { session, editor, change, bridge } = await createSessionBench(SAMPLE_FILES).open(SAMPLE_LAUNCH);
  change(createSampleWork(editor.getDocument()));
  const converted = createDelay();
  void trackPreparation(converted.promise);
  const readLogo = async (url: string) => (await fetch(url)).text();
  const logoUrl = editor.getDocument().imageOverlays[0]!.src;
  expect(await session.save()).not.toBeNull();
  // Saving gives the picture a new URL, but the old one must stay readable for the pending export.
  expect(editor.getDocument().imageOverlays[0]!.src).not.toBe(logoUrl);
  expect(await readLogo(logoUrl)).toBe('logo');

  const { videoSrc } = editor.getDocument();
  await session.importVideoFiles([new File([video(7)], 'a.mov', { type: 'video/quicktime' })]);
  expect(editor.getDocument().videoSrc).toBe(videoSrc);
  expect(bridge.callsOf('openEditorWindow')).toHaveLength(1);

  converted.resolve();
  // Once the old URL is released, `fetch` rejects, which `catch` turns into null.
  await expect.poll(() => readLogo(logoUrl).catch(() => null)).toBeNull();
});
