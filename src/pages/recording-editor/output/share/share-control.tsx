import { useMemo } from 'react';
import type { Editor } from '../../editor/editor';
import { useDocument, useEditorState } from '../../editor/use-editor-state';
import { untilBackgroundIsComplete } from '../../presets/desktop-wallpaper';
import { canExport, getExportInput } from '../export-input';
import { createShareController } from './share-controller';
import { SharePopover } from './share-popover';
import { SHARE_EXPORT_SETTINGS } from './start-share-export';

export function ShareControl({ editor }: { editor: Editor }) {
  const projectId = useDocument(editor, (document) => document.projectId);
  const projectName = useDocument(editor, (document) => document.projectName);
  const isAllowed = useEditorState(editor, canExport);
  const controller = useMemo(
    () =>
      createShareController(
        projectId,
        async () => {
          await untilBackgroundIsComplete(editor);
          editor.applyPendingTrim();
          return getExportInput(editor.getState(), SHARE_EXPORT_SETTINGS);
        },
        (error) => editor.setView({ error }),
      ),
    [editor, projectId],
  );
  return <SharePopover key={projectId} controller={controller} projectName={projectName} disabled={!isAllowed} />;
}
