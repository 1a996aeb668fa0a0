/*
 * Shows the Export button with its settings popover, and the dialog that fits the phase of the
 * export. A controller, created once for each mounted control, keeps the chosen settings, the
 * popover's state and the phase in a store. The component reads that store and passes the
 * controller's methods to its children, so that clicks go to the controller and come back as a new
 * phase. The chosen settings are first matched to the resolutions of the recording, and only the
 * result is shown and estimated.
 */
import { useEffect, useState } from 'react';
import type { ExportSettings } from '#contracts/export/export-scene';
import { hasPageBridge } from '#page-services/page-bridge';
import { useStore } from '#page-services/store';
import { ExportSuccessDialog } from '#shared/export/export-success-dialog.tsx';
import { useAutoSaveProjectPrompt } from '#shared/export/use-auto-save-project-prompt.tsx';
import type { Editor } from '../editor/editor';
import { useDocument, useEditorState } from '../editor/use-editor-state';
import type { EditorSession } from '../session/editor-session';
import { useStableDuringQuestion } from '../session/ui/use-stable-during-question';
import { estimateExport } from './export-estimate';
import { canExport, getExportInput } from './export-input';
import {
  describeExportSettings,
  GIF_WIDTH_LABEL,
  listAvailableResolutions,
  resolveExportSettings,
} from './export-settings';
import { prepareInBackground } from './run/background-preparation';
import { createExportController, type ExportController, type ExportPhase } from './run/export-controller';
import { ExportErrorDialog } from './ui/export-error-dialog';
import { ExportProgressDialog } from './ui/export-progress-dialog';
import { ExportSettingsForm } from './ui/export-settings-form';
import { ExportSettingsPopover } from './ui/export-settings-popover';

/**
 * Compares only the names, so progress from 30 to 40 percent stays the same phase, while the step
 * from exporting to succeeded is a change.
 */
const isSamePhase = (one: ExportPhase, other: ExportPhase) => one.name === other.name;

interface ExportControlProps {
  editor: Editor;
  session: Pick<EditorSession, 'resolveAfterExport' | 'saveFromExportDialog' | 'overlays'>;
}

/** The Export button of the top bar, with its settings and the dialogs of an export. */
export function ExportControl({ editor, session }: ExportControlProps) {
  // The hook returns a function that asks and the element that shows the question. The element has
  // to be rendered below, or nobody could answer.
  const { resolveAutoSaveAfterExport, autoSaveProjectPrompt } = useAutoSaveProjectPrompt();
  // Only the application can save a project, not a browser.
  const shouldSave = async () => hasPageBridge() && resolveAutoSaveAfterExport();
  // The initializer runs for the first render only, so a later render doesn't replace the
  // controller of a running export. The callback therefore keeps the session of that first render.
  const [controller] = useState(() =>
    createExportController(editor, (filePath) => session.resolveAfterExport(filePath, shouldSave)),
  );
  // Connects in an effect because React may repeat or discard a render, but runs effects only for
  // a mounted component. What connect returns goes to React as the cleanup.
  useEffect(() => controller.connect(), [controller]);
  useEffect(() => prepareInBackground(editor, controller.store), [editor, controller]);

  const { settings: chosen, isPopoverOpen, phase: currentPhase } = useStore(controller.store, (state) => state);
  // Holds back the dialog of a new phase while the question about unsaved work is open, so the
  // phase shown here can lag behind the controller's.
  const phase = useStableDuringQuestion(session, currentPhase, isSamePhase);
  const resolutions = useDocument(editor, listAvailableResolutions);
  // The store keeps the user's choice, and this is what the recording allows: one that is 1280
  // pixels wide is offered 720p only.
  const settings = resolveExportSettings(chosen, resolutions);
  const isAllowed = useEditorState(editor, canExport);
  // Compared below with the project that was exported, which may no longer be the open one.
  const projectId = useDocument(editor, (document) => document.projectId);
  const isExporting = phase.name === 'exporting';
  // Shared by the popover's button and the one in the form. It follows the displayed phase, so a
  // click does what the button shows.
  const toggleExport = () => (isExporting ? controller.cancel() : void controller.start());

  // A phase has one name, so at most one of the three phase dialogs is mounted. Outside an export,
  // the popover gets null as its progress.
  return (
    <>
      <ExportSettingsPopover
        resolution={settings.format === 'gif' ? GIF_WIDTH_LABEL : settings.resolution}
        progress={isExporting ? phase.percent : null}
        disabled={!isAllowed}
        onToggleExport={toggleExport}
        isOpen={isPopoverOpen}
        onOpenChange={controller.setPopoverOpen}
      >
        <ConnectedForm
          editor={editor}
          controller={controller}
          settings={settings}
          isExporting={isExporting}
          onToggleExport={toggleExport}
        />
      </ExportSettingsPopover>
      {isExporting && (
        <ExportProgressDialog
          settings={settings}
          progress={phase.percent}
          secondsLeft={phase.secondsLeft}
          onCancel={controller.cancel}
        />
      )}
      {phase.name === 'succeeded' && (
        <ExportSuccessDialog
          filePath={phase.filePath}
          metaParts={describeExportSettings(phase.settings)}
          // Offers to save the project only if the exported project is still open.
          onSaveProject={
            phase.unsavedProjectId === projectId && hasPageBridge()
              ? () => session.saveFromExportDialog(phase.filePath)
              : undefined
          }
          onClose={controller.dismiss}
        />
      )}
      {phase.name === 'failed' && <ExportErrorDialog error={phase.error} onClose={controller.dismiss} />}
      {autoSaveProjectPrompt}
    </>
  );
}

/**
 * Everything except the editor and the controller is passed on to the form unchanged.
 */
interface ConnectedFormProps {
  editor: Editor;
  controller: ExportController;
  settings: ExportSettings;
  isExporting: boolean;
  onToggleExport: () => void;
}

/** Renders after every edit, so it must be mounted only while the popover is open. */
function ConnectedForm({ editor, controller, ...form }: ConnectedFormProps) {
  // Selects the whole state, because the estimate and the permission to export depend on both the
  // document and the view. This is what makes each edit render the form.
  const state = useEditorState(editor, (whole) => whole);
  return (
    <ExportSettingsForm
      {...form}
      resolutions={listAvailableResolutions(state.document)}
      estimate={estimateExport(getExportInput(state, form.settings))}
      disabled={!canExport(state)}
      onChange={controller.changeSettings}
    />
  );
}
