/*
 * Combines the document, the selection and the view into one state, and derives from it what the
 * timeline shows. The audio helpers build on each other: the row count asks whether there is an
 * audio row, which in turn asks whether voiceovers or the video's own sound fill it. `reconcile`
 * is the last step of every change that the editor commits, so subscribers never see a selected id
 * whose item has been deleted.
 */
import type { OutputTime } from '#contracts/base/time-axes';
import { getFillerLayers } from '#render-model/title-cards/title-card-layers';
import { getTimeMaps, segmentsKeepAudio } from '../document/derived';
import { getShownBlurs } from '../document/drawn-blurs';
import { getOverlays } from '../document/overlay-edits';
import { findById, merge } from '../document/pieces';
import type { RecordingProjectState } from '../document/recording-project';
import { type EditorSelectionState, getSelectedOverlay, SELECTED_OVERLAY_FIELDS, WHOLE_CARD } from './selection';
import type { EditorViewState } from './view-state';

export interface EditorState {
  readonly document: RecordingProjectState;
  readonly selection: EditorSelectionState;
  readonly view: EditorViewState;
}

/**
 * True only in the phase "recording". The phases "countdown" and "saving" give false here,
 * although they already switch the audio row to voiceovers.
 */
export const isVoiceoverRecording = ({ view }: EditorState): boolean => view.voiceover.phase === 'recording';

/** Returns what the audio row shows: voiceovers if there are any, otherwise the video's own sound. */
export const getAudioTrackMode = ({ document, view }: EditorState): 'video' | 'voiceover' =>
  view.voiceover.phase !== 'idle' || document.voiceoverSegments.length > 0 ? 'voiceover' : 'video';

/** Whether the audio row is shown, played and exported. */
export const hasAudioTrack = (state: EditorState): boolean =>
  state.view.voiceover.phase !== 'idle' ||
  (state.document.audioTrackEnabled &&
    (getAudioTrackMode(state) === 'voiceover' ||
      (state.document.hasRecordedAudio && segmentsKeepAudio(state.document))));

/**
 * Returns the latest possible end of a voiceover with the given start: the next voiceover or the end of the timeline.
 */
export const getVoiceoverEndLimit = (document: RecordingProjectState, startTime: OutputTime): OutputTime =>
  Math.min(
    getTimeMaps(document).effectiveDuration,
    ...document.voiceoverSegments.flatMap((clip) => (clip.startTime > startTime ? clip.startTime : [])),
  );

/**
 * Two rows are always counted, and each true condition adds 1. With a voiceover that is shown and
 * one camera segment, the result is 2 + 1 + 1 = 4.
 */
export const getTimelineRowCount = (state: EditorState): number =>
  2 + Number(hasAudioTrack(state)) + Number(state.document.cameraSegments.length > 0);

function reconcileSelection(state: EditorState): EditorSelectionState {
  const { document, selection } = state;
  const existing = (items: readonly { id: string }[], id: string | null) => findById(items, id)?.id ?? null;
  // An audio selection is looked up only among the items that the row shows now. A selected video
  // segment is therefore dropped from the audio row once a voiceover takes the row over.
  const audioItems = getAudioTrackMode(state) === 'voiceover' ? document.voiceoverSegments : document.videoSegments;
  // Layers are searched only in a card that still exists. Without a card the list is empty, so the
  // layer falls back to the whole card.
  const card = findById(document.fillerBlocks, selection.selectedFillerBlockId);
  const overlay = getSelectedOverlay(selection);
  return merge(selection, {
    selectedZoomId: existing(document.zoomPoints, selection.selectedZoomId),
    selectedSegmentId: existing(document.videoSegments, selection.selectedSegmentId),
    selectedFillerBlockId: card?.id ?? null,
    selectedFillerLayer: existing(card ? getFillerLayers(card) : [], selection.selectedFillerLayer) ?? WHOLE_CARD,
    ...(overlay && {
      [SELECTED_OVERLAY_FIELDS[overlay.kind]]: existing(
        overlay.kind === 'blur' ? getShownBlurs(document) : getOverlays(document, overlay.kind),
        overlay.id,
      ),
    }),
    selectedAudioSegmentId: existing(hasAudioTrack(state) ? audioItems : [], selection.selectedAudioSegmentId),
    selectedCameraSegmentId: existing(document.cameraSegments, selection.selectedCameraSegmentId),
  });
}

/** Deselects deleted items, and closes the settings and the pending trim that belonged to them. */
export function reconcile(state: EditorState): EditorState {
  const { view } = state;
  // Must come first: the view checks below compare with the new selection, not with the one that
  // may still name a deleted item.
  const selection = reconcileSelection(state);
  return merge(state, {
    selection,
    view: merge(view, {
      editedOverlayKind: getSelectedOverlay(selection)?.kind === view.editedOverlayKind ? view.editedOverlayKind : null,
      pendingSegmentTrim:
        view.pendingSegmentTrim?.segmentId === selection.selectedSegmentId ? view.pendingSegmentTrim : null,
    }),
  });
}
