import { useLayoutEffect, useRef } from 'react';
import { recordEditorPerformanceSample } from '#page-services/diagnostics/editor-performance';
import { isEditorPerformanceCaptureActive } from '#page-services/diagnostics/performance-capture';
import type { EditorTimelineProps } from './timeline-props';

type Fingerprint = Record<string, readonly unknown[]>;

function fingerprintProps(props: EditorTimelineProps): Fingerprint {
  const overlays = [props.blurOverlay, props.imageOverlay, props.textOverlay];
  return {
    playback: [props.timelineTime, props.sourceCurrentTime, props.isPlaying, props.activeVoiceoverRecording?.endTime],
    selection: [
      props.selectedZoomId,
      props.selectedSegmentId,
      props.selectedFillerBlockId,
      props.selectedAudioSegmentId,
      props.selectedCameraSegmentId,
      ...overlays.map(({ selectedId }) => selectedId),
    ],
    'timeline-data': [
      props.videoSegments,
      props.zoomPoints,
      props.fillerBlocks,
      props.voiceoverSegments,
      props.cameraSegments,
      props.subtitleCaptions,
      ...overlays.map((binding) => binding.overlays),
    ],
  };
}

/** While a performance capture runs, records how long each render of the timeline took and what caused it. */
export function useRenderMetric(
  startedAtMs: number,
  props: EditorTimelineProps,
  ownState: Record<'layout-scroll' | 'interaction' | 'timeline-ui', readonly unknown[]>,
): void {
  const previous = useRef<Fingerprint | null>(null);
  useLayoutEffect(() => {
    const before = previous.current;
    previous.current = isEditorPerformanceCaptureActive() ? { ...fingerprintProps(props), ...ownState } : null;
    if (!previous.current) return;
    const changed = Object.entries(previous.current)
      .filter(([cause, values]) => values.some((value, index) => !Object.is(value, before?.[cause]?.[index])))
      .map(([cause]) => cause);
    let causes = changed.length > 0 ? changed : ['parent-render'];
    if (!before) causes = ['mount'];
    recordEditorPerformanceSample({
      metric: 'timeline-render',
      durationMs: performance.now() - startedAtMs,
      details: { causes },
    });
  });
}
