/*
 * Builds the application menu from the editor's state and opens the dialogs that belong to it.
 * Three hooks each return groups of items for one submenu, with the enabled state worked out while
 * rendering, so an item follows the editor without asking it again on a click. Choosing an item
 * runs an editor action, a session method or a change of the view or the preferences. The
 * performance diagnosis is opened through a ref and receives a summary of the document.
 */
import { useRef } from 'react';
import type { AppPreferences } from '#contracts/application/preferences';
import type { ExportSettings } from '#contracts/export/export-scene';
import { offeredBridge } from '#page-services/page-bridge';
import { updateAppPreferences } from '#page-services/preferences/preferences-store';
import {
  PerformanceDiagnosis,
  type PerformanceDiagnosisHandle,
} from '#shared/performance-diagnosis/performance-diagnosis.tsx';
import { useAppModals } from '#shared/settings/use-app-modals.tsx';
import { AppMenuDropdown, type AppMenuItem, type AppSubmenu } from '#ui-kit/menus/app-menu-dropdown.tsx';
import { getActions } from '../actions/editor-actions';
import { getShownBlurs } from '../document/drawn-blurs';
import type { RecordingProjectState } from '../document/recording-project';
import type { Editor } from '../editor/editor';
import { isVoiceoverRecording } from '../editor/editor-state';
import { hasSelection } from '../editor/selection';
import { useDocument, useEditorState, useView } from '../editor/use-editor-state';
import type { EditorSession } from '../session/editor-session';

interface EditorMenuProps {
  editor: Editor;
  session: EditorSession;
  onStartVoiceover: () => void;
}

/**
 * Creates an item from the positive condition isEnabled, which the menu expects reversed as
 * disabled.
 */
const item = (id: string, label: string, run: () => unknown, isEnabled = true): AppMenuItem => ({
  id,
  label,
  // Calls run without arguments, so nothing from the menu event reaches an action. A returned
  // promise is dropped, so run has to deal with its own failures.
  onSelect: () => void run(),
  disabled: !isEnabled,
});

/** Disabled menu item. Both editors have the same File menu, and such an item works only in the other editor. */
const disabledItem = (id: string, label: string) => item(id, label, () => {}, false);

const useHasVideo = (editor: Editor) => useDocument(editor, ({ videoSrc }) => videoSrc !== null);

/**
 * diagnose is passed in, because the dialog that it opens is mounted by EditorMenu.
 */
function useFileMenu({ editor, session }: EditorMenuProps, diagnose: () => void): AppSubmenu {
  const hasVideo = useHasVideo(editor);
  // An export can't be requested while a voiceover is in any phase but idle or while another
  // export runs.
  const canExport = useView(editor, ({ voiceover, isExporting }) => voiceover.phase === 'idle' && !isExporting);
  // Counts the id up, so that asking for the same format twice still makes a new request. The
  // first one gets id 1, the next one 2. The current id is read on the click and not while
  // rendering, so it can't be outdated.
  const requestExport = (format: ExportSettings['format']) => () =>
    editor.setView({ exportRequest: { id: (editor.getView().exportRequest?.id ?? 0) + 1, format } });
  return [
    [
      disabledItem('new-project', 'New Project'),
      item('open-project', 'Open Project', session.open),
      item('save-project', 'Save Project', session.save, hasVideo),
      item('save-project-as', 'Save Project As…', session.saveAs, hasVideo),
    ],
    [disabledItem('take-screenshot', 'Take Screenshot')],
    [item('upload-video', 'Upload Video', session.uploadVideo), disabledItem('upload-screenshot', 'Upload Screenshot')],
    [
      item('export-video', 'Export Video', requestExport('mp4'), hasVideo && canExport),
      item('export-gif', 'Export GIF', requestExport('gif'), hasVideo && canExport),
    ],
    [item('diagnose-performance', 'Diagnose Performance', diagnose)],
  ];
}

function useEditMenu({ editor, session, onStartVoiceover }: EditorMenuProps): AppSubmenu {
  const { segments, crop, zooms, cards } = getActions(editor);
  const hasVideo = useHasVideo(editor);
  // The history's own functions serve as selectors here, so the items are evaluated again when the
  // view changes.
  const canUndo = useView(editor, session.history.canUndo);
  const canRedo = useView(editor, session.history.canRedo);
  // The timeline sets the candidate through onAddZoomCandidateChange. Without one, the item stays
  // disabled even if a video is loaded.
  const canAddZoom = useView(editor, (view) => view.zoomCandidate !== null);
  const isRecording = useEditorState(editor, isVoiceoverRecording);
  const isAnythingSelected = useEditorState(editor, ({ selection }) => hasSelection(selection));
  return [
    [item('undo', 'Undo', session.undo, canUndo), item('redo', 'Redo', session.redo, canRedo)],
    [
      item('split-clip', 'Split Clip', segments.splitAtPlayhead, hasVideo),
      item('crop-video', 'Crop Video', crop.toggle, hasVideo),
      item('add-zoom', 'Add Zoom', zooms.add, hasVideo && canAddZoom),
      item('add-block', 'Add Block', cards.addAtPlayhead, hasVideo),
      item('add-voiceover', 'Add Voiceover', onStartVoiceover, hasVideo && !isRecording),
    ],
    [item('deselect-all', 'Deselect all', editor.selection.resetAllSelections, isAnythingSelected)],
  ];
}

/**
 * Names of the preferences that are plain booleans. Other preferences map to never, which
 * disappears from the union, so toggle can't be called with a key whose value has no opposite.
 */
type Switch = {
  [Key in keyof AppPreferences]: AppPreferences[Key] extends boolean ? Key : never;
}[keyof AppPreferences];

function usePreferencesMenu(editor: Editor): AppSubmenu {
  const preferences = useView(editor, (view) => view.preferences);
  // In recovery mode, the last item is no switch: it has no check mark and ends the mode for this
  // editor without changing the stored preference.
  const recoveryMode = useView(editor, (view) => view.recoveryMode);
  // Stores the opposite of the value that is shown. The check mark isn't changed here but follows
  // the preferences in the view.
  const toggle = (id: string, label: string, key: Switch): AppMenuItem => ({
    // Ignores a failure to save, because the check mark still shows the stored value.
    ...item(id, label, () => updateAppPreferences({ [key]: !preferences[key] }).catch(() => {})),
    checked: preferences[key],
  });
  return [
    [
      toggle('uncapped-preview-resolution', 'Uncapped Preview Resolution', 'previewUncappedResolution'),
      toggle('autoplay-after-seeking', 'Autoplay after seeking', 'autoplayAfterSeeking'),
      toggle('loop-playback', 'Loop playback', 'loopPlayback'),
      recoveryMode
        ? item('optimized-playback', 'Optimize Playback Now', () => editor.setView({ recoveryMode: false }))
        : toggle('optimized-playback', 'Optimize Playback for Large Recordings', 'optimizedPlaybackEnabled'),
    ],
  ];
}

/**
 * Reduces the document to its video size, the number of items on each layer and the names of the
 * effects in use. Size values are null while the dimensions are unknown.
 */
function getProjectContext(document: RecordingProjectState) {
  const layerCounts = {
    video: document.videoSegments.length,
    filler: document.fillerBlocks.length,
    blur: getShownBlurs(document).length,
    image: document.imageOverlays.length,
    text: document.textOverlays.length,
    camera: document.cameraSegments.length,
    voiceover: document.voiceoverSegments.length,
    zoom: document.zoomPoints.length,
  };
  // Only these three layers count as effects, and one is listed if its count is above zero. Two
  // cameras, no blur and no zoom give just 'camera-overlay'.
  const effects = { 'blur-redaction': layerCounts.blur, 'camera-overlay': layerCounts.camera, zoom: layerCounts.zoom };
  return {
    mediaWidth: document.sourceVideoDimensions?.width ?? null,
    mediaHeight: document.sourceVideoDimensions?.height ?? null,
    layerCounts,
    enabledEffects: Object.entries(effects).flatMap(([effect, count]) => (count > 0 ? [effect] : [])),
  };
}

/** Application menu, with the dialogs that only the menu opens. */
export function EditorMenu(props: EditorMenuProps) {
  const { editor } = props;
  const modals = useAppModals();
  // Null until the diagnosis dialog is mounted, so the menu item opens it with an optional call.
  const diagnosisRef = useRef<PerformanceDiagnosisHandle>(null);
  // May be missing from the bridge. The menu then gets no handler for the library.
  const { openLibraryWindow } = offeredBridge();

  return (
    <>
      <AppMenuDropdown
        subApp="clip"
        fileGroups={useFileMenu(props, () => diagnosisRef.current?.open())}
        editGroups={useEditMenu(props)}
        preferencesGroups={usePreferencesMenu(editor)}
        onOpenSettings={modals.openSettings}
        onOpenAccount={modals.openAccount}
        onOpenLibrary={openLibraryWindow && (() => void openLibraryWindow())}
        showSettingsAlert={modals.hasShortcutConflict}
      />
      {modals.modal}
      <PerformanceDiagnosis
        ref={diagnosisRef}
        editorKind="recording"
        getProjectContext={() => getProjectContext(editor.getDocument())}
      />
    </>
  );
}
