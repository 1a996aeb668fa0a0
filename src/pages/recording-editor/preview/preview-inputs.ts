import { getPlaybackCursorData, getReferenceVideoDimensions, getTimeMaps } from '../document/derived';
import { merge } from '../document/pieces';
import { type EditorState, getAudioTrackMode, hasAudioTrack, isVoiceoverRecording } from '../editor/editor-state';
import { getSelectedOverlayId } from '../editor/selection';
import { getSubtitleCaptions } from '../transcript/text/derived-text';

function selectInputs(state: EditorState) {
  const { document, selection, view } = state;
  return {
    document,
    maps: getTimeMaps(document),
    proxyUrls: view.proxyUrls,
    hoverPreview: view.hoverPreview,
    /**
     * Id of the segment whose footage is also shown beyond its ends, because the playhead may rest there during a trim.
     */
    trimmedSegmentId: view.pendingSegmentTrim?.segmentId ?? selection.selectedSegmentId,
    playbackAudio: hasAudioTrack(state) && getAudioTrackMode(state) === 'video',
    isVoiceoverRecording: isVoiceoverRecording(state),
    cursorData: getPlaybackCursorData(document),
    referenceSize: getReferenceVideoDimensions(document),
    subtitleCaptions: getSubtitleCaptions(document),
    selectedOverlayId: getSelectedOverlayId(selection),
    cropTarget: view.isCropMode ? view.cropTarget : null,
    prefersReducedMotion: view.prefersReducedMotion,
    resolutionMode: view.preferences.previewUncappedResolution ? ('uncapped' as const) : ('capped' as const),
  };
}

/** The part of the editor's state that determines what the preview shows and plays. */
export type PreviewInputs = Readonly<ReturnType<typeof selectInputs>>;

/** Reads the inputs of the preview. Returns `previous` if nothing has changed. */
export const readPreviewInputs = (state: EditorState, previous?: PreviewInputs): PreviewInputs =>
  previous ? merge(previous, selectInputs(state)) : selectInputs(state);
