import { initializeShareTokenRefreshBridge } from '#page-services/account/share-token-refresh';
import { showPage } from '#ui-kit/layout/show-page.tsx';
import { CaptureEditorPage } from './capture-editor-root';
import { launchCaptureSession } from './session/launch-capture-session';

initializeShareTokenRefreshBridge();
showPage(<CaptureEditorPage launching={launchCaptureSession()} />);
