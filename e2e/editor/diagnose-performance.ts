/*
 * Runs a performance diagnosis while the editor plays and scrubs, then checks the samples in the
 * saved report. The page's clock and intervals are wrapped beforehand, so the scenario decides
 * when the measuring ends: `isHeld` stops the ticks, and `skippedMs` moves the clock forward.
 * Playing, pausing and scrubbing must happen between these two, since the report is expected to
 * have samples of each kind.
 */
import assert from 'node:assert/strict';
import { readFileSync } from 'node:fs';
import path from 'node:path';
import { until } from '../../stand-ins/desktop/remote/deadline';
import { chooseFromMenu, choosingPath, makeRecording } from '../support/editor-projects';
import { openEditor } from '../support/open-editor';
import { shownFrame, untilFrameShows } from '../support/preview';
import { scenario } from '../support/scenario';

/** A person plays and scrubs during a performance diagnosis. The report must not contain any file names. */
await scenario('diagnose-performance', async (machine) => {
  const lumarek = await machine.start();
  const editor = await openEditor(lumarek, await makeRecording(machine, 10));
  await untilFrameShows(editor, { frame: 0 });
  // Extends the diagnosis, so that it doesn't end too early on a slow machine.
  await editor.evaluate(`(() => {
    const now = performance.now.bind(performance);
    const timed = setInterval;
    window.setInterval = (tick, ms) => timed(() => (window.isHeld ? undefined : tick()), ms);
    performance.now = () => now() + (window.skippedMs ?? 0);
  })()`);

  // Comes after the wrapping, because an interval that was created earlier would not be held.
  await chooseFromMenu(editor, 'File', 'Diagnose Performance');
  await editor.click({ role: 'button', name: 'Start Diagnosis' });
  await editor.waitFor({ css: '[role=status] [aria-label="Cancel diagnosis"]' });
  // From here on the wrapped intervals skip their work, however long the steps below take.
  await editor.evaluate('window.isHeld = true');
  await editor.press(' ');
  // No visible frame counts as 0, so this waits until playback is past frame 10.
  await until('some frames to play', async () => ((await shownFrame(editor))?.frame ?? 0) > 10 || undefined);
  await editor.click({ role: 'button', name: 'Pause' });
  await editor.click({ role: 'button', name: 'Skip back' });
  // Returning to frame 0 makes the scrub below recognizable.
  await untilFrameShows(editor, { frame: 0 });
  const grip = await editor.place({ css: '[data-part=grip]' });
  await lumarek.desktop.drag(grip, { x: grip.x + 300, y: grip.y });
  // Frame 0 is falsy and keeps the wait going, so it ends at the first frame that the drag has
  // reached.
  await until('the scrubbed frame', async () => (await shownFrame(editor))?.frame || undefined);
  machine.keep('measuring.png', await editor.picture());

  const reportPath = path.join(machine.home, 'diagnosis.json');
  await choosingPath(lumarek, reportPath, async () => {
    // Adds 30 seconds to the clock and lets the ticks run again, so the diagnosis finds its time
    // over and asks where to save. `void` keeps the window object from being returned.
    await editor.evaluate('void Object.assign(window, { skippedMs: 30_000, isHeld: false })');
  });
  await editor.waitFor({ text: 'Diagnosis saved' });
  machine.keep('saved.png', await editor.picture());

  const text = readFileSync(reportPath, 'utf8');
  const { summary, projectContext, operations } = JSON.parse(text);
  assert.deepEqual([projectContext.editorKind, projectContext.mediaWidth], ['recording', 640]);
  const { frame, timelineRender, previewDraw, playback, resources } = summary;
  const measured = { frame, timelineRender, previewDraw, seeks: playback.seekLatency, starts: playback.playLatency };
  // Playing provides the starts and scrubbing the seeks, so a count of zero means that a step
  // wasn't measured.
  for (const [name, { count }] of Object.entries(measured)) assert.ok(count > 0, `no samples of ${name}`);
  assert.ok(resources.sampleCount > 0);
  assert.ok(operations.some(({ details }: { details: { kind: string } }) => details.kind === 'scrub'));
  // Searches the raw text instead of chosen fields, so a name is found at any depth of the report.
  for (const secret of [machine.home, 'screen-0', 'token=']) assert.ok(!text.includes(secret), `it names ${secret}`);
});
