/*
 * Starts the page: creates its one editor and the session around it, then launches the session
 * with a startup preset. The page is rendered in the callback passed to `launch`, so the launch
 * decides when React first draws.
 */
import { flushSync } from 'react-dom';
import { initializeShareTokenRefreshBridge } from '#page-services/account/share-token-refresh';
import { showPage } from '#ui-kit/layout/show-page.tsx';
import { createEditor } from './editor/editor';
import { followDesktopWallpaper } from './presets/desktop-wallpaper';
import { createStartupPreset } from './presets/startup-preset';
import { offerCachedStartupPreset } from './presets/use-recording-presets';
import { RecordingEditor } from './recording-editor';
import { createEditorSession } from './session/editor-session';

initializeShareTokenRefreshBridge();
const editor = createEditor();
const session = createEditorSession(editor);
followDesktopWallpaper(editor, session.history);
const startupPreset = createStartupPreset(editor, session.history.restart);
offerCachedStartupPreset(startupPreset);
// `flushSync` makes React commit the rendered page before this callback returns.
void session.launch(startupPreset, (shown) =>
  flushSync(
    () => void showPage(<RecordingEditor editor={editor} session={session} startupPreset={startupPreset} />, shown),
  ),
);
