import { memo, useMemo } from 'react';
import type { Span } from '#render-model/timeline/timeline-spans';
import { getTrimGhostReveal, type TimelineScale } from '../geometry/timeline-scale';
import type { VoiceoverClip } from '../geometry/voiceover-placement';
import type { Gesture } from '../gestures/gesture';
import type { TimelineProps } from '../timeline-props';
import { useLastValue } from '../use-last-value';
import { AudioRow } from './audio-row';
import { CameraRow } from './camera-row';
import { VideoRow } from './video-row';
import { VoiceoverRow } from './voiceover-row';
import { ZoomRow } from './zoom-row';

const VIDEO_ROW_GESTURES: readonly Gesture['kind'][] = ['segment-move', 'card-drag', 'overlay'];

interface TimelineRowsProps {
  timeline: TimelineProps;
  scale: TimelineScale;
  gesture: Gesture | null;
  voiceoverClips: readonly VoiceoverClip[];
  voiceoverRecording: Span | null;
  canAddZoom: boolean;
  /** What the button under the pointer would do. */
  offeredZoom: Span | null;
  offeredSplitTime: number | null;
}

/** The scale of what doesn't follow a dragged edge. It stays the same object while the edge moves. */
function useRestingScale({ layout, contentWidth, trim }: TimelineScale): TimelineScale {
  const { placed, side } = trim ?? {};
  return useMemo(
    () => ({ layout, contentWidth, trim: null, reveal: placed && side ? getTrimGhostReveal(placed, side) : null }),
    [layout, contentWidth, placed, side],
  );
}

/** Hands each row only what it draws, so that neither playback nor a drag in another row renders it again. */
export const TimelineRows = memo(function TimelineRows(props: TimelineRowsProps) {
  const { timeline, scale, gesture } = props;
  const { selectedAudioSegmentId, cameraSegments } = timeline;
  const restingScale = useRestingScale(scale);
  const splitTime = useLastValue(props.offeredSplitTime);
  const voiceoverDrag = gesture?.kind === 'voiceover' ? gesture : null;
  return (
    <>
      <VideoRow
        scale={scale}
        restingScale={restingScale}
        gesture={gesture && VIDEO_ROW_GESTURES.includes(gesture.kind) ? gesture : null}
        isBusy={gesture !== null}
        selectedSegmentId={timeline.selectedSegmentId}
        selectedFillerBlockId={timeline.selectedFillerBlockId}
        pendingSegmentTrim={timeline.pendingSegmentTrim}
        connectableSegmentPairKeys={timeline.connectableSegmentPairKeys}
        blurOverlay={timeline.blurOverlay}
        imageOverlay={timeline.imageOverlay}
        textOverlay={timeline.textOverlay}
        splitTime={splitTime}
        isSplitHovered={props.offeredSplitTime !== null}
      />
      <ZoomRow
        scale={restingScale}
        drag={gesture?.kind === 'zoom' ? gesture : null}
        zoomPoints={timeline.zoomPoints}
        zoomDuration={timeline.zoomDuration}
        selectedZoomId={timeline.selectedZoomId}
        suggestedZooms={timeline.suggestedZooms}
        canGenerateZooms={timeline.canGenerateZooms}
        canAdd={props.canAddZoom}
        offeredRange={props.offeredZoom}
      />
      {timeline.hasAudioTrack && timeline.audioTrackMode === 'video' && (
        <AudioRow
          scale={scale}
          restingScale={restingScale}
          audioWaveformStates={timeline.audioWaveformStates}
          subtitleCaptions={timeline.subtitleCaptions}
          mutedVideoAudioSegmentIds={timeline.mutedVideoAudioSegmentIds}
          deletedVideoAudioSegmentIds={timeline.deletedVideoAudioSegmentIds}
          selectedAudioSegmentId={selectedAudioSegmentId}
        />
      )}
      {timeline.hasAudioTrack && timeline.audioTrackMode === 'voiceover' && (
        <VoiceoverRow
          scale={scale}
          clips={props.voiceoverClips}
          drag={voiceoverDrag}
          recording={props.voiceoverRecording}
          voiceoverWaveformStates={timeline.voiceoverWaveformStates}
          cameraSegments={cameraSegments}
          selectedAudioSegmentId={selectedAudioSegmentId}
        />
      )}
      {cameraSegments.length > 0 && (
        <CameraRow
          scale={scale}
          voiceoverDrag={voiceoverDrag}
          cameraSegments={cameraSegments}
          hiddenCameraSegmentIds={timeline.hiddenCameraSegmentIds}
          selectedCameraSegmentId={timeline.selectedCameraSegmentId}
        />
      )}
    </>
  );
});
