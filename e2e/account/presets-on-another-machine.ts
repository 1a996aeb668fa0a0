/*
 * Saves an area preset, wipes the home folder and looks for the preset again after a new sign-in.
 * The cloud of the machine survives the wipe, so it is the only place from which the preset can
 * return. Both halves use the same helper to start the application and select an area.
 */
import { mkdirSync, rmSync } from 'node:fs';
import { prepareSignIn } from '../../stand-ins/machine/prepare-sign-in';
import { untilBackendAnswered } from '../support/backend-calls';
import { scenario } from '../support/scenario';

/** Tests that a stored area is available after signing in on another machine. */
await scenario('presets-on-another-machine', async (machine) => {
  const openOverlay = async (environment = {}) => {
    const lumarek = await machine.start({ environment });
    const dock = await lumarek.window('/dock');
    await dock.waitUntilShown();
    await dock.request('openAreaOverlay');
    const overlay = await lumarek.window('/area-select');
    await overlay.waitUntilShown();
    // Selects an area of 600 by 300 points, from x 300 to 900 and y 200 to 500. The preset
    // controls are used on this selection.
    await lumarek.desktop.drag({ x: 300, y: 200 }, { x: 900, y: 500 });
    return { lumarek, overlay };
  };

  const first = await openOverlay();
  await first.overlay.click({ role: 'button', name: 'Save as preset' });
  await first.overlay.type('Chart');
  await first.overlay.click({ role: 'button', name: 'Save Preset' });
  // The preset must have reached the backend before the application quits. Otherwise the wipe
  // below could destroy its only copy and the test would fail at random.
  await untilBackendAnswered(first.overlay, 'replace_user_presets');
  await first.lumarek.quit();

  rmSync(machine.home, { recursive: true });
  mkdirSync(machine.home);
  // The wipe also removed the stored sign-in, so it is prepared anew in the empty home folder. The
  // argument is evaluated before the application starts, which therefore finds it in place.
  const second = await openOverlay(prepareSignIn(machine.cloud, machine.folder));
  await second.overlay.click({ role: 'button', name: 'Area presets' });
  await second.overlay.waitFor({ text: 'Chart' });
  machine.keep('presets.png', await second.lumarek.picture());
});
