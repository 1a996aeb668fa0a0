import { expect, test, vi } from 'vitest';
import { followPreparation } from '../output/start/preparations';
import { SAMPLE_FILES, SAMPLE_LAUNCH } from './testing/sample-work';
import { createDelay, createSessionBench } from './testing/session-bench';

const reject = () => Promise.reject(new Error('The disk is full.'));

test.each([
  ['closes once the main process has it', async () => {}, false, true],
  ['comes back when it fails', reject, false, false],
  ['closes when the user has cancelled it', reject, true, true],
])('an editor that prepares an export hides and %s', async (_name, finish, isCancelled, closes) => {
  const page = await createSessionBench(SAMPLE_FILES).open(SAMPLE_LAUNCH, { hideEditorUntilClosed() {} });
  const { bridge, session } = page;
  const converted = createDelay();
  const cancellation = new AbortController();
  followPreparation(converted.promise.then(finish), cancellation.signal).catch(() => {});

  const closing = bridge.requestClose();
  const answer = await vi.waitUntil(() => session.overlays.getState().answerDiscard);
  expect(bridge.callsOf('hideEditorUntilClosed')).toHaveLength(0);
  answer(true);
  await vi.waitUntil(() => bridge.callsOf('hideEditorUntilClosed').length === 1);
  if (isCancelled) cancellation.abort();
  converted.resolve();
  await vi.runAllTimersAsync();
  expect(await closing).toEqual([closes]);
});
