import { type MouseEvent, memo, useRef, useState } from 'react';
import { createPortal } from 'react-dom';
import { stacking } from '#ui-kit/stacking.ts';
import styles from './editor-timeline.module.css';
import type { Gesture } from './gestures/gesture';
import { TimelineInteractionsContext } from './gestures/timeline-interactions';
import { EditButtons, type PreviewedAction, TransportButtons } from './header/timeline-header';
import { TimelineRuler } from './header/timeline-ruler';
import { AddAssetMenu } from './menus/add-asset-menu';
import { TimelineContextMenu } from './menus/timeline-context-menu';
import { Playhead } from './playhead/playhead';
import { MAX_SLIDING_BLOCKS } from './rows/block-groups';
import { TimelineHighlights } from './rows/timeline-highlights';
import { TimelineRows } from './rows/timeline-rows';
import type { TimelineProps, TimelineTimes } from './timeline-props';
import { useRenderMetric } from './use-render-metric';
import { useTimelineHover } from './use-timeline-hover';
import { useTimelineScene } from './use-timeline-scene';
import { useTimelineViewport } from './use-timeline-viewport';
import { useZoomCandidate } from './use-zoom-candidate';

/** With all four rows, the lower three share what height is left. */
function getRowTemplate({ hasAudioTrack, cameraSegments }: TimelineProps): string {
  const hasCamera = cameraSegments.length > 0;
  if (hasAudioTrack && hasCamera) return '[video] var(--row-height) [zoom] 1fr [audio] 1fr [camera] 1fr';
  const third = hasAudioTrack ? '[audio] var(--row-height)' : '[camera] var(--row-height)';
  return `[video] var(--row-height) [zoom] calc(var(--row-height) + 8px) ${hasAudioTrack || hasCamera ? third : ''}`;
}

/** Blocks slide to new places, except where they have to keep up with the pointer or stand still for a cut. */
const blocksSlide = ({ videoSegments, transcriptDissolveRanges }: TimelineProps, gesture: Gesture | null) =>
  gesture?.kind !== 'segment-trim' &&
  gesture?.kind !== 'card-resize' &&
  !transcriptDissolveRanges?.length &&
  videoSegments.length <= MAX_SLIDING_BLOCKS;

/** Stands for the segment or title card that the pointer carries. */
function DragPill({ gesture }: { gesture: Gesture | null }) {
  if (!gesture || !('pointer' in gesture)) return null;
  const { x, y } = gesture.pointer;
  return createPortal(
    <div className={styles.dragPill} style={{ transform: `translate(${x}px, ${y}px)`, zIndex: stacking.tooltip }} />,
    document.body,
  );
}

/** The project's rows under one ruler and playhead. It holds no project data: every edit is a callback. */
export const EditorTimeline = memo(function EditorTimeline(inputs: TimelineTimes & { timeline: TimelineProps }) {
  const startedAtMs = performance.now();
  const { timeline, ...times } = inputs;
  const props = { ...timeline, ...times };
  const root = useRef<HTMLElement>(null);
  const { zoom, contentWidth, offsetPx, showFocused, wasJustZoomed } = useTimelineViewport(root, props);
  const { content, scale, voiceoverClips, gestures, gestureState, interactions, menuRequest, closeMenu } =
    useTimelineScene(props, contentWidth);
  const { gesture } = gestureState;
  const hover = useTimelineHover(interactions.getScene);
  const [previewed, setPreviewed] = useState<PreviewedAction | null>(null);

  const isEmpty = timeline.effectiveDuration <= 0;
  const canAddZoom =
    !timeline.pendingSegmentTrim && (!gesture || gesture.kind === 'scrub' || gesture.kind === 'card-press');
  const { candidate, addCandidate } = useZoomCandidate(props, scale, canAddZoom);

  useRenderMetric(startedAtMs, props, {
    'layout-scroll': [zoom, contentWidth, offsetPx],
    interaction: [gestureState],
    'timeline-ui': [menuRequest, previewed, wasJustZoomed, timeline.audioWaveformStates],
  });

  const swallowEndOfDrag = (event: MouseEvent) => {
    if (event.detail > 0 && gestures.takesClick()) event.stopPropagation();
  };

  return (
    <TimelineInteractionsContext value={interactions}>
      <section ref={root} className={styles.timeline} aria-label="Timeline">
        <div className={styles.header}>
          <AddAssetMenu timeline={timeline} />
          <TransportButtons isPlaying={times.isPlaying} isEmpty={isEmpty} />
          <EditButtons
            isEmpty={isEmpty}
            canAddZoom={candidate !== null}
            onAddZoom={addCandidate}
            onPreview={setPreviewed}
          />
        </div>
        {/* biome-ignore lint/a11y/noStaticElementInteractions: it only watches over the controls inside it */}
        <div
          className={styles.viewport}
          onFocus={showFocused}
          onPointerDownCapture={gestures.notePress}
          onClickCapture={swallowEndOfDrag}
          onPointerEnter={hover.enter}
          onPointerMove={(event) => (gesture ? hover.cancel() : hover.move(event))}
          onPointerLeave={() => {
            gestures.leaveRows();
            hover.leave();
          }}
        >
          <div
            ref={content}
            className={styles.content}
            style={{ width: contentWidth, transform: `translateX(${offsetPx}px)` }}
            data-part="content"
          >
            <TimelineRuler duration={timeline.effectiveDuration} zoom={zoom} />
            {/* biome-ignore lint/a11y: the keyboard deselects with Escape */}
            <div
              className={styles.rows}
              style={{ gridTemplateRows: getRowTemplate(timeline) }}
              data-still={!blocksSlide(timeline, gesture) || undefined}
              data-trim-pending={timeline.pendingSegmentTrim ? '' : undefined}
              onClick={interactions.clickBackground}
            >
              <TimelineRows
                timeline={timeline}
                scale={scale}
                gesture={gesture}
                voiceoverClips={voiceoverClips}
                voiceoverRecording={times.activeVoiceoverRecording}
                canAddZoom={canAddZoom}
                offeredZoom={previewed === 'add-zoom' ? candidate : null}
                offeredSplitTime={previewed === 'split' ? times.timelineTime : null}
              />
              <TimelineHighlights
                scale={scale}
                isPlaying={times.isPlaying}
                transcriptTimeSelections={timeline.transcriptTimeSelections}
                transcriptDissolveRanges={timeline.transcriptDissolveRanges}
                transcriptClosingRanges={timeline.transcriptClosingRanges}
                layersHoverTimeRange={timeline.layersHoverTimeRange}
              />
            </div>
            <div ref={hover.line} className={styles.hoverLine} />
            {!isEmpty && (
              <Playhead
                timeline={props}
                scale={scale}
                gestureState={gestureState}
                isSplitHovered={previewed === 'split'}
              />
            )}
            {gesture?.kind === 'segment-trim' && <div className={styles.trimShield} data-side={gesture.part} />}
          </div>
        </div>
        <div className={styles.zoomIndicator} data-shown={wasJustZoomed || undefined} aria-hidden={!wasJustZoomed}>
          {zoom <= 1.001 ? '1' : zoom.toFixed(1)}×
        </div>
      </section>
      {menuRequest && (
        <TimelineContextMenu request={menuRequest} timeline={timeline} layout={scale.layout} onClose={closeMenu} />
      )}
      <DragPill gesture={gesture} />
    </TimelineInteractionsContext>
  );
});
