import { initializeShareTokenRefreshBridge } from '#page-services/account/share-token-refresh';
import { logError } from '#page-services/diagnostics/error-log';
import { showPage } from '#ui-kit/layout/show-page.tsx';
import { CaptureEditorPage } from './capture-editor-root';
import { launchCaptureSession } from './session/launch-capture-session';

initializeShareTokenRefreshBridge();
// Starts before the first render, so that the main process answers while the page is being built.
const launching = launchCaptureSession();
launching.catch((error) => logError('capture-editor', error, 'open screenshot'));
void showPage(<CaptureEditorPage launching={launching} />, launching);
