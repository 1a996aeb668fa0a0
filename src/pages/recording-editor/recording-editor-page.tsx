import { initializeShareTokenRefreshBridge } from '#page-services/account/share-token-refresh';
import { showPage } from '#ui-kit/layout/show-page.tsx';
import { createEditor } from './editor/editor';
import { RecordingEditor } from './recording-editor';

initializeShareTokenRefreshBridge();
showPage(<RecordingEditor editor={createEditor()} />);
