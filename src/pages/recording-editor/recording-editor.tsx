import type { Editor } from './editor/editor';
import { LaunchedRecording } from './launched-recording';
import { MainEditorPlaybackProvider } from './preview/playback-context';
import { EditorLayout } from './shell/editor-layout';
import { ErrorDialog } from './shell/error-dialog';
import { useSystemState } from './shell/use-system-state';

/** The page's root. It starts the parts and gives each its place; each of them follows the state that it needs. */
export function RecordingEditor({ editor }: { editor: Editor }) {
  useSystemState(editor);

  return (
    <MainEditorPlaybackProvider controller={editor.store}>
      <EditorLayout editor={editor} canvas={<LaunchedRecording editor={editor} />}>
        <ErrorDialog editor={editor} />
      </EditorLayout>
    </MainEditorPlaybackProvider>
  );
}
