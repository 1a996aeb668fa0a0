/*
 * Draws the recording's timeline and connects the hooks behind it. Zoom and scroll offset come
 * first, since the content width they yield feeds the scene hook, which returns the time scale,
 * the gestures and the menu request. Those results go down as props, while the interaction
 * handlers reach the rows and other descendants through context. Pointer events are watched on the
 * viewport element, around the moving content, so that one place can update the hover line and
 * drop the click that ends a drag.
 */
import { type MouseEvent, useRef, useState } from 'react';
import { createPortal } from 'react-dom';
import { stacking } from '#ui-kit/stacking.ts';
import { useView } from '../editor/use-editor-state';
import styles from './editor-timeline.module.css';
import type { Gesture } from './gestures/gesture';
import { TimelineInteractionsContext } from './gestures/timeline-interactions';
import { EditButtons, type PreviewedAction, TransportButtons } from './header/timeline-header';
import { TimelineRuler } from './header/timeline-ruler';
import { AddAssetMenu, type AddAssetMenuProps } from './menus/add-asset-menu';
import { TimelineContextMenu } from './menus/timeline-context-menu';
import { Playhead } from './playhead/playhead';
import { TimelineRows } from './rows/timeline-rows';
import { useEdgeUnderPointer } from './use-edge-under-pointer';
import { useRenderMetric } from './use-render-metric';
import { useTimelineHover } from './use-timeline-hover';
import { useTimelineScene } from './use-timeline-scene';
import { useTimelineViewport } from './use-timeline-viewport';

/** Small mark at the pointer that stands for the dragged segment or title card. */
function DragPill({ gesture }: { gesture: Gesture | null }) {
  // Only some kinds of gesture carry a pointer position. The `in` test narrows the union to those,
  // so the others draw no pill.
  if (!gesture || !('pointer' in gesture)) return null;
  const { x, y } = gesture.pointer;
  // Rendering into the body keeps the pill outside the timeline's own element, whose clipping and
  // stacking therefore don't apply to it.
  return createPortal(
    <div className={styles.dragPill} style={{ transform: `translate(${x}px, ${y}px)`, zIndex: stacking.tooltip }} />,
    document.body,
  );
}

/** The timeline: ruler, rows and playhead. Each part subscribes to what it draws, so that no edit renders them all. */
export function EditorTimeline({ editor, ...adding }: AddAssetMenuProps) {
  // Still null during the first render, so the viewport hook can use the element only after
  // mounting.
  const root = useRef<HTMLElement>(null);
  const { zoom, contentWidth, offsetPx, scrollBy, showFocused, wasJustZoomed } = useTimelineViewport(editor, root);
  // `content` is attached to the inner element that is shifted by `offsetPx`, so its measured left
  // edge moves with scrolling.
  const { content, scale, voiceoverClips, gestures, gestureState, interactions, menuRequest, closeMenu } =
    useTimelineScene(editor, contentWidth);
  const { gesture } = gestureState;
  // Has to follow both hooks above, because it combines the scene's scale and gesture with the
  // viewport's offset and `scrollBy`.
  useEdgeUnderPointer(scale, gestureState, { content, offsetPx, isEnlarged: zoom > 1, scrollBy });
  // Receives the getter itself, not a scene captured during this render.
  const hover = useTimelineHover(editor, interactions.getScene);
  // Set by the edit buttons and read by the rows. The playhead needs only to know whether it is
  // 'split'. Null means no preview.
  const [previewed, setPreviewed] = useState<PreviewedAction | null>(null);
  // Reduced to a boolean, so a pending trim gives the same result here whatever its values are.
  const isTrimPending = useView(editor, (view) => view.pendingSegmentTrim !== null);

  const { effectiveDuration } = scale.layout;
  const isEmpty = effectiveDuration <= 0;
  // A pending trim blocks adding a zoom even when no gesture is running. Otherwise scrubbing and a
  // mere press on a card still allow it: 'scrub' gives true, 'segment-trim' gives false.
  const canAddZoom = !isTrimPending && (!gesture || gesture.kind === 'scrub' || gesture.kind === 'card-press');

  useRenderMetric({
    'layout-scroll': [zoom, contentWidth, offsetPx],
    interaction: [gestureState],
    'timeline-ui': [menuRequest, previewed, wasJustZoomed],
    'timeline-data': [scale.layout, voiceoverClips],
  });

  // Runs in the capture phase, before the click handlers of the controls inside, so stopping the
  // event here keeps it from them. The pointer-down capture handler resets the click state at the
  // start of each press, so an earlier drag doesn't swallow a later click.
  const ignoreClickAfterDrag = (event: MouseEvent) => {
    // Clicks made with the keyboard have a `detail` of 0 and pass through. The test comes first,
    // so `shouldIgnoreClick` isn't even called for them.
    if (event.detail > 0 && gestures.shouldIgnoreClick()) event.stopPropagation();
  };

  // The menu and the pill are outside the section but inside the context provider. In the zoom
  // label, 1.0005 shows as "1" and 2.5 as "2.5". `data-shown` becomes undefined instead of false,
  // because React would write false as the text "false" and leave the attribute present.
  return (
    <TimelineInteractionsContext value={interactions}>
      <section ref={root} className={styles.timeline} aria-label="Timeline">
        <div className={styles.header}>
          <AddAssetMenu editor={editor} {...adding} />
          <TransportButtons editor={editor} isEmpty={isEmpty} />
          <EditButtons
            editor={editor}
            layout={scale.layout}
            isEmpty={isEmpty}
            canAddZoom={canAddZoom}
            onPreview={setPreviewed}
          />
        </div>
        {/* biome-ignore lint/a11y/noStaticElementInteractions: the handlers only watch the controls inside */}
        <div
          className={styles.viewport}
          onFocus={showFocused}
          onPointerDownCapture={gestures.resetClickState}
          onClickCapture={ignoreClickAfterDrag}
          onPointerEnter={hover.enter}
          // Not `onPointerMove`, whose positions have fractions of a pixel. Those of clicks are rounded, so in a long
          // recording, a click would go to another picture than the one shown below the pointer.
          onMouseMove={(event) => (gesture ? hover.cancel() : hover.move(event))}
          onPointerLeave={hover.leave}
        >
          <div
            ref={content}
            className={styles.content}
            style={{ width: contentWidth, transform: `translateX(${offsetPx}px)` }}
            data-part="content"
          >
            <TimelineRuler editor={editor} duration={effectiveDuration} zoom={zoom} contentWidth={contentWidth} />
            <TimelineRows
              editor={editor}
              scale={scale}
              gesture={gesture}
              voiceoverClips={voiceoverClips}
              canAddZoom={canAddZoom}
              previewed={previewed}
            />
            {/* Line under the pointer. Hidden during a trim, because the rows then move. */}
            <div ref={hover.line} className={styles.hoverLine} hidden={gesture?.kind === 'segment-trim'} />
            {!isEmpty && (
              <Playhead
                editor={editor}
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
        <TimelineContextMenu editor={editor} request={menuRequest} layout={scale.layout} onClose={closeMenu} />
      )}
      <DragPill gesture={gesture} />
    </TimelineInteractionsContext>
  );
}
