import { app, crashReporter } from 'electron';
import { provideAreas } from '../provide-areas';
import { registerSchemePrivileges } from './app-protocol';
import { registerLinkScheme } from './deep-links';
import { startGpuDiagnostics } from './gpu-diagnostics';
import { installLastResortErrorHandlers } from './last-resort-errors';
import { listenForOutsideRequests } from './outside-requests';
import { installQuitHandlers } from './quit';
import { startApplication } from './start-application';
import { confineEveryPage } from './window-lifecycle';

/** Everything that must stand before the platform is ready. Nothing here may wait. */
export function loadApplication(): void {
  // Before any page process exists, or its crashes leave no trace. Dumps stay on this machine.
  crashReporter.start({ uploadToServer: false });
  installLastResortErrorHandlers();
  startGpuDiagnostics();
  registerLinkScheme();
  confineEveryPage();
  listenForOutsideRequests();
  provideAreas();
  registerSchemePrivileges();
  void app.whenReady().then(startApplication);
  installQuitHandlers();
}
