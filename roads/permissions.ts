import assert from 'node:assert/strict';
import { until } from '../stand-ins/desktop/remote/deadline';
import { road } from './support/road';

await road('permissions', async (machine) => {
  const lumarek = await machine.start();
  const { desktop } = lumarek;
  await (await lumarek.window('/dock')).waitUntilShown();

  // Taken back in the system's settings. The next one who asks for the application sees what is missing.
  await desktop.setPermissions({ screen: 'denied', camera: 'restricted', accessibility: false });
  await desktop.call('activate');
  const onboarding = await lumarek.window('/permissions');
  await onboarding.waitUntilShown();
  assert.deepEqual(await onboarding.request('permissionsGetStatus'), {
    screenRecording: 'denied',
    accessibility: 'not-determined',
    microphone: 'granted',
    camera: 'denied',
  });
  machine.keep('missing.png', await lumarek.picture());
  await onboarding.request('permissionsRequest', 'camera');
  assert.match(desktop.state.openedAddresses.at(-1) ?? '', /Privacy_Camera$/);

  // Given again; but the system tells only programs that start now that they may record the screen.
  await desktop.setPermissions({ screen: 'granted', staleScreen: 'denied', camera: 'granted', accessibility: true });
  await until('the restart to be offered', async () => {
    const { restartPending } = await onboarding.request('permissionsGetRestartState');
    return restartPending || undefined;
  });
  assert.equal((await onboarding.request('permissionsContinue')).ok, false);
  onboarding.request('permissionsRelaunch').catch(() => {});
  const again = await lumarek.restarted();
  await (await again.window('/dock')).waitUntilShown();
  machine.keep('restarted.png', await again.picture());
});
