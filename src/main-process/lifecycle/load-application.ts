import { app, crashReporter } from 'electron';
import { startGpuDiagnostics } from '../shell/diagnostics/gpu-diagnostics';
import { installLastResortErrorHandlers } from '../shell/diagnostics/last-resort-errors';
import { registerSchemePrivileges } from '../shell/files/app-protocol';
import { turnOffBrowserFeatures } from '../shell/launch/browser-features';
import { registerLinkScheme } from '../shell/launch/deep-links';
import { confineEveryPage } from '../shell/windows/window-lifecycle';
import { listenForOutsideRequests } from './outside-requests';
import { installQuitHandlers } from './quit';
import { registerAreas } from './register-areas';
import { startApplication } from './start-application';

/** Prepares everything that is needed before Electron is ready. Must be synchronous. */
export function loadApplication(): void {
  // Starts the crash reporter before any page, so that all crashes are recorded. The reports stay on this machine.
  crashReporter.start({ uploadToServer: false });
  turnOffBrowserFeatures();
  installLastResortErrorHandlers();
  startGpuDiagnostics();
  registerLinkScheme();
  confineEveryPage();
  listenForOutsideRequests();
  registerAreas();
  registerSchemePrivileges();
  void app.whenReady().then(startApplication);
  installQuitHandlers();
}
