/*
 * Starts the sign-in page: takes two window functions from the bridge and shows the sign-in panel
 * inside a gate window.
 */
import { offeredBridge } from '#page-services/page-bridge';
import { GateWindow } from '#shared/gate/gate-window.tsx';
import { showPage } from '#ui-kit/layout/show-page.tsx';
import { SignInPanel } from './sign-in-panel';

const { authSetIgnoreMouseEvents, authFitWindowToPanel } = offeredBridge();

showPage(
  <GateWindow setIgnoreMouseEvents={authSetIgnoreMouseEvents} fitWindowToPanel={authFitWindowToPanel}>
    <SignInPanel />
  </GateWindow>,
);
