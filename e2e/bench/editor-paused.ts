import { setTimeout as wait } from 'node:timers/promises';
import { until } from '../../stand-ins/desktop/remote/deadline';
import { measureProcessorShare, report, SETTLE_MS } from '../support/bench';
import { makeRecording } from '../support/editor-projects';
import { Machine } from '../support/machine';
import { openEditor } from '../support/open-editor';
import { shownFrame } from '../support/preview';

/**
 * Duration of the measurement. It is long, because an idle application and a paused editor both use little processor
 * time.
 */
const MEASURED_MS = 60_000;

const [idle, editing] = await Promise.all([Machine.open('bench-editor-idle'), Machine.open('bench-editor-paused')]);
const [idleLumarek, lumarek] = await Promise.all([idle.start(), editing.start()]);
await (await idleLumarek.window('/dock')).waitUntilShown();
const editor = await openEditor(lumarek, await makeRecording(editing, 10));
// Plays and pauses, because everything that playback starts must have stopped again before the measurement.
await editor.press(' ');
await until('a second to play', async () => ((await shownFrame(editor))?.frame ?? 0) > 30 || undefined);
await editor.press(' ');
await editor.waitFor({ role: 'button', name: 'Play' });

await wait(SETTLE_MS);
const [idleShare, pausedShare] = await Promise.all([
  measureProcessorShare(idle, MEASURED_MS),
  measureProcessorShare(editing, MEASURED_MS),
]);
await Promise.all([idle.close(), editing.close()]);
report([
  { name: 'processor time with a paused editor open, to that while idle', ratio: pausedShare / idleShare, limit: 1.5 },
]);
