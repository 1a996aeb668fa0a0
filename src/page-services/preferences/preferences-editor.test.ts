/*
 * Tests the preferences editor against a main process whose answers are released by hand, so that
 * a test can look at the state between a change and its answer. `startEditor` starts loading the
 * stored preferences, and each call of `answer` lets the oldest waiting update go on: it is
 * refused if it sets a capture folder, and otherwise stored, pushed and returned. Tests wait with
 * `settled` before they answer, because the editor sends updates from promise callbacks and
 * nothing would be waiting yet.
 */
import { expect, test } from 'vitest';
import type { AppPreferences } from '#contracts/application/preferences';
import { installFakePageBridge } from '../testing/fake-page-bridge';
import { createPreferencesEditor } from './preferences-editor';
import { DEFAULT_APP_PREFERENCES } from './preferences-store';

const settled = () => new Promise((resolve) => setTimeout(resolve));

/** Simulates a main process that answers when the test decides, and pushes each change before its answer. */
function startEditor(stored: Partial<AppPreferences> = {}) {
  let preferences = { ...DEFAULT_APP_PREFERENCES, ...stored };
  const waiting: (() => void)[] = [];
  const main = installFakePageBridge({
    getAppPreferences: () => preferences,
    updateAppPreferences: async (patch) => {
      await new Promise<void>((resolve) => waiting.push(resolve));
      if (patch.captureFolder) throw new Error('Refused');
      // Overrides one value, so that the answer can be told from the change that the editor shows
      // at once.
      preferences = { ...preferences, ...patch, exportShowDevSettings: false };
      main.push('app-preferences:updated', preferences);
      return preferences;
    },
  });
  const editor = createPreferencesEditor();
  const stop = editor.start();
  const answer = async () => {
    waiting.shift()?.();
    await settled();
  };
  return { main, editor, stop, answer };
}

test('a change shows at once, and the main process has the last word', async () => {
  const { editor, answer } = startEditor();
  await settled();
  const update = editor.updatePreferences({ exportShowDevSettings: true, loopPlayback: true });
  expect(editor.getPreferences()).toMatchObject({ exportShowDevSettings: true, loopPlayback: true });
  await settled();
  await answer();
  await update;
  expect(editor.getPreferences()).toMatchObject({ exportShowDevSettings: false, loopPlayback: true });
});

test('quick changes go out one after another, and none of their answers shows an older state', async () => {
  const { main, editor, answer } = startEditor();
  await settled();
  const shown: boolean[] = [];
  editor.subscribe(() => shown.push(editor.getPreferences().loopPlayback));
  for (const loopPlayback of [true, false, true]) editor.updatePreferences({ loopPlayback });
  const flushed = editor.flushPreferences();

  for (const sent of [1, 2, 3]) {
    await settled();
    expect(main.callsOf('updateAppPreferences')).toHaveLength(sent);
    await answer();
  }
  await flushed;
  // The first three are the changes themselves. Answers 1 and 2 are dropped because update 3 is
  // the latest, and the pushes because updates are still under way, so only the third answer adds
  // a value.
  expect(shown).toEqual([true, false, true, true]);
});

test('a refused change is taken back', async () => {
  const { editor, answer } = startEditor({ captureFolder: '/Users/me/Shots' });
  await settled();
  const update = editor.updatePreferences({ captureFolder: '/nowhere' });
  await settled();
  await answer();
  await update;
  // After the refusal, the editor asks for the stored preferences again and shows those.
  expect(editor.getPreferences().captureFolder).toBe('/Users/me/Shots');
});

test('an early change survives the answer to the first question', async () => {
  const { editor } = startEditor();
  // Raises the editor's update count before the first answer arrives, so the loaded preferences
  // are not shown. This update stays unanswered.
  editor.updatePreferences({ loopPlayback: true });
  await settled();
  expect(editor.getPreferences().loopPlayback).toBe(true);
});

test('changes of other windows show while this one is idle and open', async () => {
  const { main, editor, stop } = startEditor();
  await settled();
  main.push('app-preferences:updated', { ...DEFAULT_APP_PREFERENCES, startAtLogin: true });
  expect(editor.getPreferences().startAtLogin).toBe(true);
  stop();
  main.push('app-preferences:updated', DEFAULT_APP_PREFERENCES);
  expect(editor.getPreferences().startAtLogin).toBe(true);
});
