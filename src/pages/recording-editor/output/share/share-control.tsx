/*
 * Connects the editor to the share popover by keeping one share controller per editor and project.
 * The controller gets callbacks that it runs later: one prepares the export input when the user
 * submits, the other shows a late failure in the editor. A ref remembers the last committed
 * controller, from which a new one can take over the draft.
 */
import { useEffect, useMemo, useRef } from 'react';
import type { Editor } from '../../editor/editor';
import { useDocument, useEditorState, useView } from '../../editor/use-editor-state';
import { waitForBackground } from '../../presets/desktop-wallpaper';
import { canExport, getExportInput } from '../export-input';
import { createShareController, type ShareController } from './share-controller';
import { SharePopover } from './share-popover';
import { SHARE_EXPORT_SETTINGS } from './start-share-export';

export function ShareControl({ editor }: { editor: Editor }) {
  const projectId = useDocument(editor, (document) => document.projectId);
  const projectName = useDocument(editor, (document) => document.projectName);
  const isAllowed = useEditorState(editor, canExport);
  const loadGeneration = useView(editor, (view) => view.loadGeneration);
  const last = useRef<{ controller: ShareController; loadGeneration: number }>(null);
  const controller = useMemo(
    () =>
      createShareController(
        projectId,
        async () => {
          await waitForBackground(editor);
          // Must run before `getState()`, so that the input is built from the state after this
          // call.
          editor.finishPendingWork();
          return getExportInput(editor.getState(), SHARE_EXPORT_SETTINGS);
        },
        (error) => editor.setView({ error }),
        // Keeps the form's values if the open video was only saved as another project. Otherwise the form would return
        // to "Public".
        last.current?.loadGeneration === editor.getView().loadGeneration
          ? last.current.controller.store.getState().draft
          : undefined,
      ),
    [editor, projectId],
  );
  useEffect(() => {
    // Runs after the render, so the memo above still sees the previous controller while it creates
    // the next one.
    last.current = { controller, loadGeneration };
  }, [controller, loadGeneration]);
  // The key remounts the popover for another project, which resets its local state.
  return <SharePopover key={projectId} controller={controller} projectName={projectName} disabled={!isAllowed} />;
}
