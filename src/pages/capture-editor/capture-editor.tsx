/*
 * Joins the top bar, both sidebars and the canvas of the screenshot editor around one handle,
 * which they get as a prop. Both sidebars and the canvas are wrapped in a lock that follows the
 * saving state, while the top bar stays outside it. The marking of edits is provided to the whole
 * layout through a context.
 */
import type { ReactNode } from 'react';
import { useStore } from '#page-services/store';
import { EditMarks } from '#ui-kit/edit-marks.ts';
import { EditorShell } from '#ui-kit/layout/editor-shell.tsx';
import { CaptureCanvas } from './canvas/capture-canvas';
import styles from './capture-editor.module.css';
import type { CaptureEditorHandle } from './controller/capture-editor-handle';
import { useCaptureKeyboard } from './controller/use-capture-keyboard';
import { CaptureRightSidebar } from './inspector/capture-right-sidebar';
import { CaptureTopBar } from './output/capture-top-bar';
import { CaptureSettingsSidebar } from './presets/capture-settings-sidebar';
import type { CaptureOutputEvents } from './session/capture-output-events';

interface CaptureEditorProps {
  editor: CaptureEditorHandle;
  output: CaptureOutputEvents;
  onKeepDrawingToolActiveChange: (isKept: boolean) => void;
}

/** Blocks input while Save rewrites the PNG. Edits made then would be lost when the document is flattened. */
function LockedWhileSaving({ editor, children }: { editor: CaptureEditorHandle; children?: ReactNode }) {
  // Selects just this flag, so other changes of the view don't render the region again. When the
  // flag changes, the children are the same elements as before and React can skip them.
  const isSaving = useStore(editor.view, (view) => view.isSaving);
  return (
    <div className={styles.region} inert={isSaving}>
      {children}
    </div>
  );
}

/** Lays out the screenshot editor. Each region subscribes to the editor's state on its own. */
export function CaptureEditor({ editor, output, onKeepDrawingToolActiveChange }: CaptureEditorProps) {
  // Sits outside the locked regions, so "inert" alone doesn't stop shortcuts. The lookup of
  // shortcuts has to refuse keys itself while the view says that a save is running.
  useCaptureKeyboard(editor);
  return (
    <EditMarks value={editor.store.markEdits}>
      <EditorShell
        topBar={
          <CaptureTopBar
            editor={editor}
            events={output}
            onKeepDrawingToolActiveChange={onKeepDrawingToolActiveChange}
          />
        }
        leftSidebar={
          <LockedWhileSaving editor={editor}>
            <CaptureSettingsSidebar editor={editor} />
          </LockedWhileSaving>
        }
        canvas={
          <LockedWhileSaving editor={editor}>
            <CaptureCanvas editor={editor} />
          </LockedWhileSaving>
        }
        rightSidebar={
          <LockedWhileSaving editor={editor}>
            <CaptureRightSidebar editor={editor} />
          </LockedWhileSaving>
        }
      />
    </EditMarks>
  );
}
