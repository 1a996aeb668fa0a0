/*
 * Creates one output object per mounted bar and passes it to the menu, both buttons and the dialog
 * component, so that they work on the same state. What they report back arrives in that object's
 * store, where `error` and `exported` decide which dialog shows. The hook's prompt is rendered
 * beside them, and its resolver is handed to the output object at creation.
 */
import { useState } from 'react';
import { useStore } from '#page-services/store';
import { ExportSuccessDialog } from '#shared/export/export-success-dialog.tsx';
import { useAutoSaveProjectPrompt } from '#shared/export/use-auto-save-project-prompt.tsx';
import { InfoDialog } from '#ui-kit/dialogs/info-dialog.tsx';
import { Divider } from '#ui-kit/layout/divider.tsx';
import { stacking } from '#ui-kit/stacking.ts';
import { normalizeCaptureExportFormat } from '../document/capture-defaults';
import type { CaptureOutputEvents } from '../session/capture-output-events';
import { CaptureAppMenu, type CaptureAppMenuProps } from './capture-app-menu';
import { type CaptureOutput, createCaptureOutput } from './capture-output';
import { CopyButton, ExportButton } from './export-controls';
import styles from './top-bar.module.css';

/** Shows an error, or else the success message of an export. */
function OutputDialog({ output }: { output: CaptureOutput }) {
  const error = useStore(output.state, (state) => state.error);
  const exported = useStore(output.state, (state) => state.exported);
  // The error goes first: if both fields are set, closing it clears just `error`, and the success
  // dialog then appears.
  if (error) {
    return (
      <InfoDialog
        title={error.title}
        description={error.message}
        detail={error.detail}
        zIndex={stacking.editorError}
        onClose={() => output.state.update({ error: null })}
      />
    );
  }
  if (!exported) return null;
  // The label describes the document that was exported, not the editor's current settings; scale 2
  // reads "2x".
  const { scale, format } = exported.document.exportSettings;
  return (
    <ExportSuccessDialog
      filePath={exported.filePath}
      metaParts={[`${scale}x`, normalizeCaptureExportFormat(format).toUpperCase()]}
      onSaveProject={exported.isProjectSaved ? undefined : () => output.saveExportedProject(exported)}
      onClose={() => output.state.update({ exported: null })}
    />
  );
}

/**
 * `output` is omitted because the bar creates it itself.
 */
interface CaptureTopBarProps extends Omit<CaptureAppMenuProps, 'output'> {
  events: CaptureOutputEvents;
}

/** Top bar: the menu above the left sidebar, Copy and Export above the right one, and the dialogs of all three. */
export function CaptureTopBar({ editor, events, onKeepDrawingToolActiveChange }: CaptureTopBarProps) {
  const { resolveAutoSaveAfterExport, autoSaveProjectPrompt } = useAutoSaveProjectPrompt();
  // The initializer's result is kept for as long as the bar is mounted. A later `editor`, `events`
  // or resolver doesn't reach this object, so switching to another editor needs a remount.
  const [output] = useState(() => createCaptureOutput(editor, events, resolveAutoSaveAfterExport));
  return (
    <div className={styles.bar}>
      <div className={styles.block}>
        <div className={styles.windowButtons} />
        <Divider vertical className={styles.divider} />
        <CaptureAppMenu editor={editor} output={output} onKeepDrawingToolActiveChange={onKeepDrawingToolActiveChange} />
      </div>
      <div className={styles.block}>
        <CopyButton editor={editor} output={output} />
        <ExportButton editor={editor} output={output} />
      </div>
      {autoSaveProjectPrompt}
      <OutputDialog output={output} />
    </div>
  );
}
