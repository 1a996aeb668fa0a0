/*
 * Mounts the timeline on its own for pictures, with a session whose actions do nothing and a
 * density that follows the number of rows.
 */
import { useEffect } from 'react';
import { listenForEditorKeys } from '../../actions/editor-keys';
import type { Editor } from '../../editor/editor';
import { getTimelineRowCount } from '../../editor/editor-state';
import { useEditorState } from '../../editor/use-editor-state';
import { getTimelineDensity } from '../../shell/timeline-density';
import { EditorTimeline } from '../editor-timeline';

/**
 * Async, so callers that await a session action get a resolved promise.
 */
const ignore = async () => {};
/**
 * Lives outside the component, so it keeps its identity across renders and the key effect depends
 * on the editor alone.
 */
const session = { listMediaDevices: ignore, importProjectAsClip: ignore, undo: ignore, redo: ignore, save: ignore };

/** The timeline with the editor's actions and keys, at the bottom of the page. Its content is 40 px narrower. */
export function SampleTimeline({ editor }: { editor: Editor }) {
  const rowCount = useEditorState(editor, getTimelineRowCount);
  useEffect(() => listenForEditorKeys(editor, session), [editor]);
  // The density is spread after these values and wins where both set a property.
  const place = { position: 'fixed', inset: 'auto 0 0', height: 388, background: 'var(--surface-sidebar)' } as const;
  return (
    <div style={{ ...place, ...getTimelineDensity(rowCount, false) }}>
      <EditorTimeline editor={editor} session={session} onStartVoiceover={ignore} />
    </div>
  );
}
