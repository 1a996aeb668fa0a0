import { useEffect } from 'react';
import { getActions } from './actions/editor-actions';
import { listenForEditorKeys } from './actions/editor-keys';
import type { Editor } from './editor/editor';
import { ExportControl } from './output/export-control';
import type { StartupPreset } from './presets/startup-preset';
import { useRecordingPresets } from './presets/use-recording-presets';
import { playVoiceovers } from './preview/playback/voiceover-playback';
import { MainEditorPlaybackProvider } from './preview/playback-context';
import { PreviewPlayer } from './preview/preview-player';
import type { EditorSession } from './session/editor-session';
import { SessionOverlays } from './session/ui/session-overlays';
import { VideoDropLayer } from './session/ui/video-drop';
import { ConnectedTimeline } from './shell/connected-timeline';
import { EditorLayout } from './shell/editor-layout';
import { EditorMenu } from './shell/editor-menu';
import { ErrorDialog } from './shell/error-dialog';
import { useSystemState } from './shell/use-system-state';

const startVoiceover = () => {};

interface RecordingEditorProps {
  editor: Editor;
  session: EditorSession;
  startupPreset: StartupPreset;
}

/** The page's root. It starts the parts and gives each its place; each of them follows the state that it needs. */
export function RecordingEditor({ editor, session, startupPreset }: RecordingEditorProps) {
  const { transport } = getActions(editor);
  useSystemState(editor);
  useRecordingPresets(editor, startupPreset);
  useEffect(() => playVoiceovers(editor), [editor]);
  useEffect(() => transport.followEdits(), [transport]);
  useEffect(() => listenForEditorKeys(editor, session), [editor, session]);

  return (
    <MainEditorPlaybackProvider controller={editor.store}>
      <EditorLayout
        editor={editor}
        menu={<EditorMenu editor={editor} session={session} onStartVoiceover={startVoiceover} />}
        timeline={<ConnectedTimeline editor={editor} session={session} onStartVoiceover={startVoiceover} />}
        output={<ExportControl editor={editor} session={session} />}
        canvas={
          <>
            <PreviewPlayer
              editor={editor}
              onPlaybackEnded={transport.onPlaybackEnded}
              onUpload={session.uploadVideo}
              onFirstFramePainted={session.reportFirstFrame}
              onSeekLatencySample={session.reportSeekLatency}
            />
            <VideoDropLayer onFiles={session.importVideoFiles} />
          </>
        }
      >
        <ErrorDialog editor={editor} />
        <SessionOverlays editor={editor} session={session} />
      </EditorLayout>
    </MainEditorPlaybackProvider>
  );
}
