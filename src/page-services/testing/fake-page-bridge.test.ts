/*
 * Checks the simulated bridge from both sides: the page calls methods through `getPageBridge`,
 * while the test sends messages and reads the recorded calls.
 */
import { expect, test, vi } from 'vitest';
import { getPageBridge } from '../page-bridge';
import { installFakePageBridge } from './fake-page-bridge';

test('a page talks to the script of its test', async () => {
  const main = installFakePageBridge({ getDockDisplay: () => null, resizeDock: () => {} });
  const bridge = getPageBridge();
  const hearColor = vi.fn();

  expect(await bridge.getDockDisplay()).toBeNull();
  await bridge.resizeDock(3, 4);
  // One-way members are recorded without needing an answer, so this doesn't fail.
  bridge.drawAnnotationEnd('stroke');
  const stop = bridge.onDrawColor(hearColor);
  main.push('draw-color', '#00FF00');
  stop();
  main.push('draw-color', '#FF0000');
  bridge.onEditorCloseRequest(async () => false);

  // Subscribing, as with `onDrawColor`, isn't recorded as a call, so it is absent here.
  expect(main.calls.map(({ member }) => member)).toEqual(['getDockDisplay', 'resizeDock', 'drawAnnotationEnd']);
  expect(main.callsOf('resizeDock')).toEqual([[3, 4]]);
  expect(hearColor.mock.calls).toEqual([['#00FF00']]);
  expect(await main.requestClose()).toEqual([false]);
  // A request without an answer rejects instead of hanging.
  await expect(bridge.minimizeDock()).rejects.toThrow('The test has no answer to "minimizeDock".');
});

test('a narrow bridge lacks what its window may not ask', () => {
  installFakePageBridge({}, 'auth');
  expect(getPageBridge()).toHaveProperty('authBeginFlow');
  expect(getPageBridge()).not.toHaveProperty('captureTake');
});
