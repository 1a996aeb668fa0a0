/*
 * Connects the parts of the main process: it shares the boot and quit functions through the
 * services, then lets each area register itself. It runs before Electron is ready, as part of the
 * synchronous `loadApplication`.
 */
import { registerAccount } from '../account/register-account';
import { registerCapture } from '../capture/register-capture';
import { registerEditing } from '../editing/register-editing';
import { registerExport } from '../export/register-export';
import { registerLibrary } from '../library/register-library';
import { provideServices } from '../services';
import { registerSharing } from '../sharing/register-sharing';
import { registerShell } from '../shell/register-shell';
import { bootAuthenticatedApp } from './boot';
import { cancelQuit, continueQuit, restart } from './quit';

/** Registers the services and message channels of all parts of the main process. */
export function registerAreas(): void {
  // Comes first, so that the areas find the lifecycle functions in place whenever they register or
  // handle a message.
  provideServices({ lifecycle: { bootAuthenticatedApp, cancelQuit, continueQuit, restart } });
  registerShell();
  registerCapture();
  registerEditing();
  registerExport();
  registerLibrary();
  registerAccount();
  registerSharing();
}
