/*
 * Starts the onboarding page by rendering the entry loader inside the gate window. The window gets
 * two bridge functions, for ignoring mouse events and for fitting its size to the panel.
 */
import { offeredBridge } from '#page-services/page-bridge';
import { GateWindow } from '#shared/gate/gate-window.tsx';
import { showPage } from '#ui-kit/layout/show-page.tsx';
import { OnboardingEntryLoader } from './onboarding-entry-loader';

const { permissionsSetIgnoreMouseEvents, permissionsFitWindowToPanel } = offeredBridge();

showPage(
  <GateWindow setIgnoreMouseEvents={permissionsSetIgnoreMouseEvents} fitWindowToPanel={permissionsFitWindowToPanel}>
    <OnboardingEntryLoader />
  </GateWindow>,
);
