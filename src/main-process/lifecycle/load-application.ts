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

/** Everything that must stand before the platform is ready. Nothing here may wait. */
export function loadApplication(): void {
  // Before any page process exists, or its crashes leave no trace. Dumps stay on this machine.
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
