/*
 * Builds the app menu of the capture editor from the state of the document and of the view. Each
 * entry only forwards to a command of the editor, the store or the output, and the subscriptions
 * decide its label and whether it can be chosen. The menu also hosts the settings dialogs and the
 * performance diagnosis, which asks for a summary of the project through a callback and so
 * describes the document as it is at that moment.
 */
import { useRef } from 'react';
import type { CaptureManifest } from '#contracts/project/capture-manifest';
import { offeredBridge } from '#page-services/page-bridge';
import { useStore } from '#page-services/store';
import {
  PerformanceDiagnosis,
  type PerformanceDiagnosisHandle,
} from '#shared/performance-diagnosis/performance-diagnosis.tsx';
import { useAppModals } from '#shared/settings/use-app-modals.tsx';
import { AppMenuDropdown, type AppMenuItem } from '#ui-kit/menus/app-menu-dropdown.tsx';
import { normalizeCaptureExportFormat } from '../document/capture-defaults';
import { type CaptureLayerKind, LAYER_KINDS, layersOfKind } from '../document/layers';
import { CAPTURE_TOOL_IDS, captureTools } from '../tools/capture-tools';
import type { OutputProps } from './export-controls';

/**
 * Sums up the project as sizes, counts and names of effects, without any text or picture of the
 * user. A document with a shadow and one blur, for example, lists shadow and blur-redaction as its
 * enabled effects.
 */
function describeForDiagnosis(document: CaptureManifest) {
  const { video, background } = document.settings;
  // Each value only has to be truthy or not, because just the names are passed on. An absent inset
  // counts as off, and a wallpaper counts whether it is a chosen or an uploaded one.
  const effects = {
    shadow: video.shadow.enabled,
    stroke: video.stroke.enabled,
    inset: video.inset?.enabled,
    wallpaper: background.wallpaperId || background.wallpaperUploadUrl,
    'blur-redaction': document.blurOverlays.length > 0,
  };
  // The kinds come from the table and not from the document, so a kind without layers is reported
  // with 0.
  const kinds = Object.keys(LAYER_KINDS) as CaptureLayerKind[];
  return {
    mediaWidth: document.pngDimensions?.width ?? null,
    mediaHeight: document.pngDimensions?.height ?? null,
    layerCounts: Object.fromEntries(kinds.map((kind) => [kind, layersOfKind(document, kind).length])),
    enabledEffects: Object.entries(effects).flatMap(([name, isOn]) => (isOn ? [name] : [])),
  };
}

export interface CaptureAppMenuProps extends OutputProps {
  /**
   * Receives the wanted state, not the current one.
   */
  onKeepDrawingToolActiveChange: (isKept: boolean) => void;
}

export function CaptureAppMenu({ editor, output, onKeepDrawingToolActiveChange }: CaptureAppMenuProps) {
  const { store, view } = editor;
  // While a save runs, all entries made by item are disabled, so no edit or second output can be
  // started here.
  const isSaving = useStore(view, (state) => state.isSaving);
  const hasOcrText = useStore(view, (state) => state.hasOcrText);
  const keepsTool = useStore(view, (state) => state.keepDrawingToolActive);
  const canUndo = useStore(store, ({ historyPast }) => historyPast.length > 0);
  const canRedo = useStore(store, ({ historyFuture }) => historyFuture.length > 0);
  const hasSelection = useStore(store, ({ selectedLayers }) => selectedLayers.length > 0);
  // Normalized in the same way as in the export itself, so the label names the format that will be
  // written.
  const format = useStore(store, ({ data }) => normalizeCaptureExportFormat(data.exportSettings.format));
  const modals = useAppModals();
  // Filled once the diagnosis is mounted, hence the optional call in the menu entry.
  const diagnosis = useRef<PerformanceDiagnosisHandle>(null);

  // Makes an entry that is disabled during a save or when its own condition fails. The diagnosis
  // and the preference are built without it and stay available during a save.
  const item = (id: string, label: string, onSelect: () => void, isPossible = true): AppMenuItem => ({
    id,
    label,
    // Keeps arguments of the menu away from the command. The command is also called without a
    // receiver, so functions such as store.undo must work without this.
    onSelect: () => onSelect(),
    disabled: isSaving || !isPossible,
  });

  return (
    <>
      <AppMenuDropdown
        subApp="shot"
        fileGroups={[
          [
            item('open-project', 'Open Project', output.openProject),
            item('save-project', 'Save Project', () => output.saveProject(false)),
            item('save-project-as', 'Save Project As…', () => output.saveProject(true)),
          ],
          [
            item('save-image', isSaving ? 'Saving...' : 'Save', output.save),
            item('copy-clipboard', 'Copy to Clipboard', output.copy),
            item('export-image', `Export ${format.toUpperCase()}`, output.exportImage),
          ],
          [{ id: 'diagnose-performance', label: 'Diagnose Performance', onSelect: () => diagnosis.current?.open() }],
        ]}
        editGroups={[
          [item('undo', 'Undo', store.undo, canUndo), item('redo', 'Redo', store.redo, canRedo)],
          [
            item('crop', 'Crop', editor.enterCropMode),
            ...CAPTURE_TOOL_IDS.filter((tool) => tool !== 'pointer').map((tool) => {
              // A tool without a title of its own goes by its label. The text recognition tool
              // additionally needs recognized text in the picture.
              const { label, title = label } = captureTools[tool];
              return item(`tool-${tool}`, title, () => editor.selectTool(tool), tool !== 'ocr' || hasOcrText);
            }),
          ],
          [
            item('deselect-all', 'Deselect all', editor.clearSelection, hasSelection),
            item('delete-selection', 'Delete selection', editor.deleteSelection, hasSelection),
          ],
        ]}
        preferencesGroups={[
          [
            {
              id: 'keep-drawing-tool-active',
              label: 'Keep drawing tool active',
              checked: keepsTool,
              // Only reports the change. The check mark follows when the view state has the new
              // value.
              onSelect: () => onKeepDrawingToolActiveChange(!keepsTool),
            },
          ],
        ]}
        showSettingsAlert={modals.hasShortcutConflict}
        onOpenSettings={modals.openSettings}
        onOpenAccount={modals.openAccount}
        onOpenLibrary={() => void offeredBridge().openLibraryWindow?.()}
      />
      {modals.modal}
      <PerformanceDiagnosis
        ref={diagnosis}
        editorKind="capture"
        getProjectContext={() => describeForDiagnosis(store.getDocument())}
      />
    </>
  );
}
