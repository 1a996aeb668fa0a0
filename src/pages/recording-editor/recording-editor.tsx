/*
 * Ties the editor, its session and the voiceover recorder together while the page is mounted.
 * Effects start the background work, and the layout hands the same editor and session to its
 * slots. Events from the preview lead back to the transport, the recorder and the session.
 */
import { useEffect, useState } from 'react';
import { hasPageBridge } from '#page-services/page-bridge';
import { EditMarks } from '#ui-kit/edit-marks.ts';
import { getActions } from './actions/editor-actions';
import { listenForEditorKeys } from './actions/editor-keys';
import type { Editor } from './editor/editor';
import { ContextualSidebar } from './inspector/contextual-sidebar';
import { SettingsSidebar } from './inspector/settings/settings-sidebar';
import { ExportControl } from './output/export-control';
import { ShareControl } from './output/share/share-control';
import type { StartupPreset } from './presets/startup-preset';
import { useRecordingPresets } from './presets/use-recording-presets';
import { useSubtitlePresets } from './presets/use-subtitle-presets';
import { playVoiceovers } from './preview/playback/voiceover-playback';
import { PreviewPlayer } from './preview/preview-player';
import type { EditorSession } from './session/editor-session';
import { SessionOverlays } from './session/ui/session-overlays';
import { VideoDropLayer } from './session/ui/video-drop';
import { EditorLayout } from './shell/editor-layout';
import { EditorMenu } from './shell/editor-menu';
import { ErrorDialog } from './shell/error-dialog';
import { useSystemState } from './shell/use-system-state';
import { EditorTimeline } from './timeline/editor-timeline';
import { followTranscript } from './transcript/follow-transcript';
import { VoiceoverOverlays } from './voiceover/voiceover-overlays';
import { createVoiceoverRecorder } from './voiceover/voiceover-recorder';

/**
 * The page creates all three once, outside React. Their identity therefore stays the same between
 * renders, and effects that depend on them don't restart.
 */
interface RecordingEditorProps {
  editor: Editor;
  session: EditorSession;
  startupPreset: StartupPreset;
}

/**
 * Root component of the page. Creates the parts of the editor and lays them out. Each part subscribes to the state that
 * it needs.
 */
export function RecordingEditor({ editor, session, startupPreset }: RecordingEditorProps) {
  // The effect that follows edits restarts whenever this returns a different `transport` object.
  const { transport } = getActions(editor);
  useSystemState(editor);
  const presets = useRecordingPresets(editor, startupPreset);
  const subtitlePresets = useSubtitlePresets(editor);
  // Lazy state keeps one recorder across renders. If it were created directly in the body, each
  // render would make another, and the effect below would abandon the one in use.
  const [voiceover] = useState(() => createVoiceoverRecorder(editor, session.writeMediaFiles));
  // Returns `abandon` itself as the cleanup, so it runs at the unmount and not when the effect
  // starts.
  useEffect(() => voiceover.abandon, [voiceover]);
  // A closed window may stay alive, hidden, while an export is prepared. The component is still
  // mounted then, so the cleanup above doesn't run, and the recorder has to be stopped through
  // this listener. `onHiding` returns the function that removes it.
  useEffect(() => session.onHiding(voiceover.stop), [session, voiceover]);
  // Here and in the effects below, the arrow function passes on what the call returns, and React
  // runs that as the cleanup. Braces without a `return` would drop it.
  useEffect(() => followTranscript(editor, session), [editor, session]);
  useEffect(() => playVoiceovers(editor), [editor]);
  useEffect(() => transport.followEdits(), [transport]);
  useEffect(() => listenForEditorKeys(editor, session), [editor, session]);

  return (
    <EditMarks value={session.history.markEdits}>
      <EditorLayout
        editor={editor}
        menu={<EditorMenu editor={editor} session={session} onStartVoiceover={voiceover.start} />}
        timeline={<EditorTimeline editor={editor} session={session} onStartVoiceover={voiceover.start} />}
        output={
          <>
            {hasPageBridge() && <ShareControl editor={editor} />}
            <ExportControl editor={editor} session={session} />
          </>
        }
        settings={<SettingsSidebar editor={editor} presets={presets} pictureHolders={session.pictureHolders} />}
        inspector={<ContextualSidebar editor={editor} subtitlePresets={subtitlePresets} />}
        canvas={
          <>
            <PreviewPlayer
              editor={editor}
              onPlaybackEnded={transport.onPlaybackEnded}
              onPlaybackMediaStarted={voiceover.onPlaybackMediaStarted}
              onUpload={session.uploadVideo}
              onFirstFramePainted={session.reportFirstFrame}
              onSeekLatencySample={session.reportSeekLatency}
              onVideoLost={session.replaceLostVideo}
            />
            <VoiceoverOverlays editor={editor} onStop={voiceover.stop} />
            <VideoDropLayer onFiles={session.importVideoFiles} />
          </>
        }
      >
        <ErrorDialog editor={editor} session={session} />
        <SessionOverlays editor={editor} session={session} />
      </EditorLayout>
    </EditMarks>
  );
}
