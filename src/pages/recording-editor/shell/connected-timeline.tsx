/*
 * Feeds the timeline bar from the editor and sends its events back as editor actions. Data flows
 * one way: selectors pick values from document, selection and view, the bar draws them, and its
 * callbacks change the editor, which runs the selectors again. Callbacks and block menus are
 * memoized apart from the data, so that an edit doesn't recreate them. Several hooks are called
 * inside the props object of ConnectedTimeline, so they have to run in the same order on each
 * render and can't move behind a condition.
 */
import { useEffect, useMemo, useState } from 'react';
import type { OutputTime } from '#contracts/base/time-axes';
import { getActions } from '../actions/editor-actions';
import { getTimeMaps } from '../document/derived';
import type { OverlayKind } from '../document/overlay-edits';
import { getConnectableCuts } from '../document/segment-joins';
import type { SuggestedZoom } from '../document/suggested-zooms';
import { getSuggestedZooms } from '../document/zoom-edits';
import type { Editor } from '../editor/editor';
import { type EditorState, getAudioTrackMode, getVoiceoverEndLimit, hasAudioTrack } from '../editor/editor-state';
import { useDocument, useShallowEditorState, useView } from '../editor/use-editor-state';
import type { EditorSession } from '../session/editor-session';
import { EditorTimelineBar } from '../timeline/editor-timeline-bar';
import type { BlockKind, BlockMenuActions, OverlayBinding, TimelineProps } from '../timeline/timeline-props';

interface ConnectedTimelineProps {
  editor: Editor;
  session: Pick<EditorSession, 'listMediaDevices' | 'importProjectAsClip'>;
  /**
   * Should keep its identity between renders, because the timeline's callbacks are memoized on it
   * and a new function rebuilds them all.
   */
  onStartVoiceover: (time: OutputTime) => void;
}

/**
 * One shared empty list, so that having no suggestions gives the timeline the same reference on
 * each render.
 */
const NO_SUGGESTIONS: readonly SuggestedZoom[] = [];

/**
 * Picks the timeline's plain data out of the state. Each call builds a new object, so callers have
 * to compare the result field by field, as useShallowEditorState does, and not by reference.
 */
function selectContent(state: EditorState) {
  const { document, selection, view } = state;
  const maps = getTimeMaps(document);
  // Some values change their name on the way: the document's removedVideoAudioSegmentIds become
  // the muted ids, which are separate from the deleted ones, and isEnumeratingDevices becomes the
  // loading state of the microphones.
  return {
    duration: document.duration,
    effectiveDuration: maps.effectiveDuration,
    zoomDuration: maps.zoomDuration,
    videoToTimelineTime: maps.videoToTimelineTime,
    timelineToSourceTime: maps.timelineToSourceTime,
    videoSegments: document.videoSegments,
    segmentTrimBaselines: document.segmentTrimBaselines,
    fillerBlocks: document.fillerBlocks,
    zoomPoints: document.zoomPoints,
    hasAudioTrack: hasAudioTrack(state),
    audioTrackMode: getAudioTrackMode(state),
    mutedVideoAudioSegmentIds: document.removedVideoAudioSegmentIds,
    deletedVideoAudioSegmentIds: document.deletedVideoAudioSegmentIds,
    audioWaveformStates: view.audioWaveformStates,
    voiceoverSegments: document.voiceoverSegments,
    voiceoverWaveformStates: view.voiceoverWaveformStates,
    subtitleCaptions: view.subtitleCaptions,
    cameraSegments: document.cameraSegments,
    hiddenCameraSegmentIds: document.hiddenCameraSegmentIds,
    selectedZoomId: selection.selectedZoomId,
    selectedSegmentId: selection.selectedSegmentId,
    selectedFillerBlockId: selection.selectedFillerBlockId,
    selectedAudioSegmentId: selection.selectedAudioSegmentId,
    selectedCameraSegmentId: selection.selectedCameraSegmentId,
    pendingSegmentTrim: view.pendingSegmentTrim,
    autoplayAfterSeeking: view.preferences.autoplayAfterSeeking,
    isImportingProjectClip: view.isImportingProjectClip,
    availableMicrophones: view.microphones,
    availableCameras: view.cameras,
    selectedMicrophoneId: view.selectedMicrophoneId,
    selectedVoiceoverCameraId: view.selectedVoiceoverCameraId,
    isLoadingMicrophones: view.isEnumeratingDevices,
    transcriptTimeSelections: view.transcriptTimeSelections,
    transcriptDissolveRanges: view.transcriptDissolveRanges,
    transcriptClosingRanges: view.transcriptClosingRanges,
    layersHoverTimeRange: view.layersHoverTimeRange,
  } satisfies Partial<TimelineProps>;
}

/**
 * Maps the timeline's events to editor actions. It reads no state that could go stale, so the
 * result holds until one of its three arguments changes.
 */
function createCallbacks({ editor, session, onStartVoiceover }: ConnectedTimelineProps) {
  const { transport, segments, cards, zooms, audio, camera, crop } = getActions(editor);
  return {
    onBeginDrag: editor.beginDrag,
    onSeek: transport.seekFromTimeline,
    onSeekOverlay: transport.seekOverlay,
    onHoverTimelineTime: transport.hover,
    onHoverTimelineLeave: transport.endHover,
    onPlayPause: transport.togglePlay,
    onSkipBack: transport.jumpToStart,
    onSkipForward: transport.jumpToEnd,
    onToggleCrop: crop.toggle,
    onSelectZoom: zooms.select,
    onSelectSegment: segments.select,
    onSelectFillerBlock: cards.select,
    onSelectAudioSegment: audio.select,
    onSelectCameraSegment: camera.select,
    onUpdateSegment: segments.update,
    onRequestSegmentTrim: segments.requestTrim,
    onResetSegmentTrim: segments.resetTrim,
    onMoveSegment: segments.move,
    onCutVideo: segments.splitAtPlayhead,
    onSplitSegmentAtTime: segments.split,
    onConnectSegments: segments.connect,
    onAddFillerBlock: cards.add,
    onAddTextBlockAtPlayhead: cards.addAtPlayhead,
    onMoveFillerBlock: cards.move,
    onUpdateFillerBlock: cards.update,
    onAddZoom: zooms.add,
    // Keeps the candidate in the view, because the Edit menu reads it there: its Add Zoom item is
    // enabled only while a candidate exists.
    onAddZoomCandidateChange: (zoomCandidate) => editor.setView({ zoomCandidate }),
    // The wrapper keeps arguments of the timeline's event from reaching applySuggestions.
    onGenerateZooms: () => zooms.applySuggestions(),
    onUpdateZoom: zooms.update,
    onToggleMuteAudioSegment: audio.toggleMute,
    onStartVoiceoverRecording: onStartVoiceover,
    onMoveVoiceoverSegment: audio.moveVoiceover,
    onRequestMicrophones: () => void session.listMediaDevices(),
    onSelectMicrophone: (selectedMicrophoneId) => editor.setView({ selectedMicrophoneId }),
    onSelectVoiceoverCamera: (selectedVoiceoverCameraId) => editor.setView({ selectedVoiceoverCameraId }),
    onToggleHideCameraSegment: camera.toggleHidden,
  } satisfies Partial<TimelineProps>;
}

/**
 * Middle part of the state keys for each overlay kind. 'blur' leads to blurOverlays,
 * selectedBlurOverlayId and isEditingBlurOverlay. The literal types let the compiler check the
 * composed keys, so renaming one of those fields fails to compile here.
 */
const OVERLAY_NAMES = { blur: 'Blur', image: 'Image', text: 'Text' } as const;

/**
 * Serves all three overlay kinds with one selector. The kind picks the action group as well as the
 * state keys, so a new kind needs an entry in OVERLAY_NAMES and state fields that follow the same
 * naming.
 */
function useOverlayBinding(editor: Editor, kind: OverlayKind): OverlayBinding {
  const actions = getActions(editor).overlays[kind];
  return useShallowEditorState(editor, ({ document, selection, view }) => ({
    overlays: document[`${kind}Overlays`],
    selectedId: selection[`selected${OVERLAY_NAMES[kind]}OverlayId`],
    isEditing: view[`isEditing${OVERLAY_NAMES[kind]}Overlay`],
    onSelect: actions.select,
    onOpenSettings: actions.openSettings,
    onAddAtPlayhead: actions.addAtPlayhead,
    onUpdate: actions.update,
  }));
}

function useBlockMenus(editor: Editor): TimelineProps['blockMenus'] {
  // Reduces the copied properties to four flags. Copying from a second segment leaves the flags as
  // they were, so the menus aren't rebuilt for it.
  const hasCopied = useShallowEditorState(editor, ({ view }) => ({
    segment: view.copiedSegmentProperties !== null,
    audio: view.copiedAudioProperties !== null,
    camera: view.copiedCameraProperties !== null,
    zoom: view.copiedZoomProperties !== null,
  }));
  return useMemo(() => {
    const { properties, segments, audio, camera, zooms } = getActions(editor);
    // The kind selects both the clipboard flag and the property actions. Deletion is passed in,
    // because it belongs to the action group of the block and not to the shared property actions.
    const menu = (kind: BlockKind, onDelete: (id: string) => void): BlockMenuActions => ({
      hasCopiedProperties: hasCopied[kind],
      hasChanges: properties[kind].hasChanges,
      onCopyProperties: properties[kind].copy,
      onPasteProperties: properties[kind].paste,
      onResetProperties: properties[kind].reset,
      onDelete,
    });
    return {
      segment: menu('segment', segments.remove),
      audio: menu('audio', audio.remove),
      camera: menu('camera', camera.remove),
      zoom: menu('zoom', zooms.remove),
    };
  }, [editor, hasCopied]);
}

/** A segment whose trim is pending can't be joined. */
function useConnectableKeys(editor: Editor): TimelineProps['connectableSegmentPairKeys'] {
  const cuts = useDocument(editor, getConnectableCuts);
  // Undefined while no trim is pending, in which case the cuts are passed on without a copy.
  const trimmedId = useView(editor, ({ pendingSegmentTrim }) => pendingSegmentTrim?.segmentId);
  // Drops each cut that touches the trimmed segment. With segments a, b and c and a pending trim
  // of b, both the cut between a and b and the one between b and c disappear.
  return useMemo(
    () =>
      trimmedId === undefined
        ? cuts
        : new Map([...cuts].filter(([, { segments }]) => segments.every(({ id }) => id !== trimmedId))),
    [cuts, trimmedId],
  );
}

/** Finding them reads the whole cursor track, so it waits until the edit has been drawn. */
function useSuggestedZooms(editor: Editor): readonly SuggestedZoom[] {
  // Holds only what the search depends on, so that other edits, such as moving a text overlay,
  // don't start it again. Suggestions are wanted only while the document has no zoom.
  const inputs = useShallowEditorState(editor, ({ document }) => {
    const { cursorData, videoSegments, fillerBlocks, zoomPoints } = document;
    return { cursorData, videoSegments, fillerBlocks, isWanted: zoomPoints.length === 0 };
  });
  const [suggestions, setSuggestions] = useState(NO_SUGGESTIONS);
  useEffect(() => {
    if (!inputs.isWanted) return;
    // Runs when the browser is idle, or after a second if it stays busy. New inputs cancel a
    // request that is still waiting, so a quick series of edits ends in one search instead of one
    // for each edit.
    const request = requestIdleCallback(() => setSuggestions(getSuggestedZooms(inputs)), { timeout: 1000 });
    return () => cancelIdleCallback(request);
  }, [inputs]);
  // Earlier suggestions stay in the state after the first zoom is added, so they are held back
  // here. After other edits, the old ones remain visible until the next search is done.
  return inputs.isWanted ? suggestions : NO_SUGGESTIONS;
}

/** The timeline, bound to the editor's state and actions. */
export function ConnectedTimeline({ editor, session, onStartVoiceover }: ConnectedTimelineProps) {
  const callbacks = useMemo(
    () => createCallbacks({ editor, session, onStartVoiceover }),
    [editor, session, onStartVoiceover],
  );
  const voiceover = useView(editor, (view) => view.voiceover);
  // While this is true, the timeline gets no handler for importing a project as a clip.
  const isVoiceoverRecording = voiceover.phase === 'recording';
  // Used for two props, the list itself and canGenerateZooms, so that both agree within a render.
  const suggestedZooms = useSuggestedZooms(editor);

  return (
    <EditorTimelineBar
      timeline={{
        ...useShallowEditorState(editor, selectContent),
        ...callbacks,
        blurOverlay: useOverlayBinding(editor, 'blur'),
        imageOverlay: useOverlayBinding(editor, 'image'),
        textOverlay: useOverlayBinding(editor, 'text'),
        blockMenus: useBlockMenus(editor),
        connectableSegmentPairKeys: useConnectableKeys(editor),
        suggestedZooms,
        canGenerateZooms: suggestedZooms.length > 0,
        onImportProjectAsClip: isVoiceoverRecording ? undefined : session.importProjectAsClip,
      }}
      activeVoiceoverRecordingBase={'clip' in voiceover ? voiceover.clip : null}
      isVoiceoverRecording={isVoiceoverRecording}
      getVoiceoverTimelineEndLimit={(startTime) => getVoiceoverEndLimit(editor.getDocument(), startTime)}
    />
  );
}
