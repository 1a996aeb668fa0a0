/*
 * Tests the preferences in two parts that share one user data folder. First, one window changes a
 * value and each open window must hear of it. Then the application is killed in the middle of a
 * stream of changes and started again, several times, and the stored value must match what had
 * been confirmed.
 */
import assert from 'node:assert/strict';
import { readdirSync } from 'node:fs';
import { until } from '../../stand-ins/desktop/remote/deadline';
import { scenario } from '../support/scenario';

const KILLED_AFTER_CHANGES = [0, 1, 3, 20];

/** Makes the page store the preferences that it receives. */
const LISTEN = 'void pageBridge.onAppPreferencesChanged((record) => { window.heard = record; })';

/** Checks that a change in one window reaches all others, and that a crash doesn't revert it. */
await scenario('preferences', async (machine) => {
  let lumarek = await machine.start();
  await lumarek.desktop.statusMenu('Dashboard');
  await (await lumarek.window('/library')).waitUntilShown();
  const windows = await until('a third window', async () => {
    const open = await lumarek.desktop.windows();
    return open.length > 2 ? open : undefined;
  });
  // All windows must listen before the change is made, or its only notification could be missed.
  for (const window of windows) await window.evaluate(LISTEN);
  await windows[0]!.request('updateAppPreferences', { loopPlayback: true });
  for (const window of windows) {
    await until(`the change in ${window.route}`, () => window.evaluate('window.heard?.loopPlayback || undefined'));
  }

  let confirmed = 0;
  for (const count of KILLED_AFTER_CHANGES) {
    const confirmedBefore = confirmed;
    const dock = await lumarek.window('/dock');
    let isKilled = false;
    const changes = (async () => {
      while (!isKilled) {
        const { lastCameraDeviceId } = await dock.request('updateAppPreferences', {
          lastCameraDeviceId: `camera ${confirmed + 1}`,
        });
        // Counts only what the reply confirms: "camera 4" gives 4, and the next request then sends
        // "camera 5".
        confirmed = Number(lastCameraDeviceId!.split(' ')[1]);
      }
    })().catch(() => {});
    await until(`${count} changes`, () => confirmed >= confirmedBefore + count || undefined);
    await lumarek.kill();
    isKilled = true;
    // The request under way fails with the kill, and the catch ends the loop. Waiting for that
    // makes sure that "confirmed" no longer changes.
    await changes;

    lumarek = await machine.start();
    const kept = await (await lumarek.window('/dock')).request('getAppPreferences');
    const found = Number(kept.lastCameraDeviceId?.split(' ')[1] ?? 0);
    // One change more is allowed, because the last one may have been stored without its reply
    // arriving. With 7 confirmed, 7 or 8 is right; 6 would be a lost change.
    assert.ok(found === confirmed || found === confirmed + 1, `${found} is left of ${confirmed} changes.`);
    assert.equal(kept.loopPlayback, true);
    // The next round goes on from the stored number, so that its names stay consecutive.
    confirmed = found;
  }
  assert.ok(confirmed > 0);
  assert.deepEqual(
    readdirSync(machine.userData).filter((name) => name.startsWith('preferences.json.corrupt')),
    [],
  );
});
