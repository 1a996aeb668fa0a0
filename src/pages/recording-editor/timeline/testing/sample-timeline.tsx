import { useEffect } from 'react';
import { listenForEditorKeys } from '../../actions/editor-keys';
import type { Editor } from '../../editor/editor';
import { getTimelineRowCount } from '../../editor/editor-state';
import { useEditorState } from '../../editor/use-editor-state';
import { MainEditorPlaybackProvider } from '../../preview/playback-context';
import { ConnectedTimeline } from '../../shell/connected-timeline';
import { getTimelineDensity } from '../../shell/timeline-density';

const ignore = async () => {};
const session = { listMediaDevices: ignore, importProjectAsClip: ignore, undo: ignore, redo: ignore };

/** The timeline with the editor's actions and keys, at the bottom of the page. Its content is 40 px narrower than that. */
export function SampleTimeline({ editor }: { editor: Editor }) {
  const rowCount = useEditorState(editor, getTimelineRowCount);
  useEffect(() => listenForEditorKeys(editor, session), [editor]);
  const place = { position: 'fixed', inset: 'auto 0 0', height: 388, background: 'var(--surface-sidebar)' } as const;
  return (
    <MainEditorPlaybackProvider controller={editor.store}>
      <div style={{ ...place, ...getTimelineDensity(rowCount, false) }}>
        <ConnectedTimeline editor={editor} session={session} onStartVoiceover={ignore} />
      </div>
    </MainEditorPlaybackProvider>
  );
}
