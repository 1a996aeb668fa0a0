/*
 * Checks that the dock is lowered only while a dialog is open that it could cover. The dialog's
 * function returns `isBelow`, so the result of `showInFront` tells where the dock was at that
 * moment.
 */
import { expect, test } from 'vitest';
import { appWindows } from '../../app-state';
import { provideServices, type services } from '../../services';
import { BrowserWindow } from '../../testing/electron-double';
import { showInFront } from './show-in-front';

const dock = new BrowserWindow();
const editor = new BrowserWindow();

test.each([
  ['of the dock', dock, true],
  ['of an editor', editor, false],
  ['that nobody asked for', undefined, true],
])('with a dialog %s, the dock makes way only where it would cover it', async (_whose, asker, expected) => {
  let isBelow = false;
  const stayBelowDialog = () => {
    isBelow = true;
    return () => {
      isBelow = false;
    };
  };
  provideServices({ captureDock: { stayBelowDialog } as typeof services.captureDock });
  appWindows.dock = dock as never;
  expect(await showInFront(() => isBelow, asker?.webContents as never)).toBe(expected);
  // The dock must have risen again once the dialog has been answered.
  expect(isBelow).toBe(false);
});
