import { OVERLAY_KINDS, type OverlayKind } from '../document/overlay-edits';

/** The selected items. The selection isn't part of the project, so it is neither saved nor undone. */
export interface EditorSelectionState {
  readonly selectedZoomId: string | null;
  readonly selectedSegmentId: string | null;
  readonly selectedFillerBlockId: string | null;
  readonly selectedBlurOverlayId: string | null;
  readonly selectedImageOverlayId: string | null;
  readonly selectedTextOverlayId: string | null;
  /** "block" for the whole title card, otherwise the id of one of its layers. */
  readonly selectedFillerLayer: string;
  /** Id of a voiceover, or of a video segment while the audio row shows the video's own sound. */
  readonly selectedAudioSegmentId: string | null;
  readonly selectedCameraSegmentId: string | null;
}

export const WHOLE_CARD = 'block';

export const INITIAL_EDITOR_SELECTION: EditorSelectionState = {
  selectedZoomId: null,
  selectedSegmentId: null,
  selectedFillerBlockId: null,
  selectedBlurOverlayId: null,
  selectedImageOverlayId: null,
  selectedTextOverlayId: null,
  selectedFillerLayer: WHOLE_CARD,
  selectedAudioSegmentId: null,
  selectedCameraSegmentId: null,
};

type SelectedIdField = Exclude<keyof EditorSelectionState, 'selectedFillerLayer'>;

type EditorSelectionAction =
  /** Changes only the given fields, for example when the selection follows an item that was replaced. */
  | { type: 'set_fields'; fields: Partial<EditorSelectionState> }
  | { type: 'reset_all' }
  | { type: 'select'; field: SelectedIdField; id: string | null }
  | { type: 'select_filler_layer'; fillerId: string; layerId: string };

export function editorSelectionReducer(
  state: EditorSelectionState,
  action: EditorSelectionAction,
): EditorSelectionState {
  switch (action.type) {
    case 'set_fields':
      return { ...state, ...action.fields };
    case 'reset_all':
      return INITIAL_EDITOR_SELECTION;
    case 'select_filler_layer':
      return {
        ...INITIAL_EDITOR_SELECTION,
        selectedFillerBlockId: action.fillerId,
        selectedFillerLayer: action.layerId,
      };
    case 'select': {
      if (action.id !== null) return { ...INITIAL_EDITOR_SELECTION, [action.field]: action.id };
      // Keeps the selection on the other tracks when an item is deselected.
      const { selectedZoomId, selectedSegmentId, selectedAudioSegmentId, selectedCameraSegmentId } = state;
      const tracks = { selectedZoomId, selectedSegmentId, selectedAudioSegmentId, selectedCameraSegmentId };
      return { ...INITIAL_EDITOR_SELECTION, ...tracks, [action.field]: null };
    }
  }
}

export const SELECTED_OVERLAY_FIELDS = {
  blur: 'selectedBlurOverlayId',
  image: 'selectedImageOverlayId',
  text: 'selectedTextOverlayId',
} as const satisfies Record<OverlayKind, SelectedIdField>;

/** Returns the selected overlay. There is at most one. */
export function getSelectedOverlay(selection: EditorSelectionState): { kind: OverlayKind; id: string } | null {
  for (const kind of OVERLAY_KINDS) {
    const id = selection[SELECTED_OVERLAY_FIELDS[kind]];
    if (id !== null) return { kind, id };
  }
  return null;
}

export const getSelectedOverlayId = (selection: EditorSelectionState): string | null =>
  getSelectedOverlay(selection)?.id ?? null;

export const hasSelection = ({ selectedFillerLayer: _layer, ...ids }: EditorSelectionState): boolean =>
  Object.values(ids).some((id) => id !== null);

export function createSelectionActions(dispatch: (action: EditorSelectionAction) => void) {
  const select = (field: SelectedIdField) => (id: string | null) => dispatch({ type: 'select', field, id });
  return {
    setFields: (fields: Partial<EditorSelectionState>) => dispatch({ type: 'set_fields', fields }),
    resetAllSelections: () => dispatch({ type: 'reset_all' }),
    selectZoom: select('selectedZoomId'),
    selectSegment: select('selectedSegmentId'),
    selectFillerBlock: select('selectedFillerBlockId'),
    selectOverlay: (kind: OverlayKind, id: string | null) => select(SELECTED_OVERLAY_FIELDS[kind])(id),
    selectAudioSegment: select('selectedAudioSegmentId'),
    selectCameraSegment: select('selectedCameraSegmentId'),
    selectFillerLayer: (fillerId: string, layerId: string) =>
      dispatch({ type: 'select_filler_layer', fillerId, layerId }),
  };
}

export type SelectionActions = ReturnType<typeof createSelectionActions>;
