/*
 * Lays the recognised words over the screenshot and turns pointer gestures into a selection. A
 * press is converted from canvas fractions to image fractions, `pickRegions` finds the words in
 * the dragged rectangle, and their indexes go to `select`. The new selection comes back through
 * the `selection` prop and marks the words. A highlight in that prop pulses the dimming and runs
 * the sweep.
 */
import { memo, type PointerEvent, useId, useState } from 'react';
import type { Point, Rectangle, Size } from '#contracts/base/geometry';
import { useStore } from '#page-services/store';
import { FULL_CROP_REGION } from '#render-model/frame/canvas-crop';
import { placeStyle } from '#shared/boxes/place-style.ts';
import { clampPoint, mapPointBetweenRects, rectBetween, rectToPixels } from '#shared/boxes/unit-geometry.ts';
import { locatePress, useCanvasGesture } from '../canvas/use-canvas-gesture';
import type { CaptureEditorHandle } from '../controller/capture-editor-handle';
import { type CaptureCanvasMetrics, displayScaleOf } from '../geometry/canvas-metrics';
import { type MappedTextRegion, pickRegions } from './text-regions';
import styles from './text-selection.module.css';
import type { TextSelection } from './use-text-selection';

/**
 * Width and height are the displayed screenshot's size in pixels, by which the fractional boxes
 * are multiplied.
 */
interface RegionsProps extends Size {
  regions: readonly MappedTextRegion[];
}

const RegionShapes = ({ regions, radius, ...size }: RegionsProps & { radius: number }) =>
  regions.map(({ index, box }) => <rect key={index} {...rectToPixels(box, size)} rx={radius} />);

/** Darkens everything but the recognised text. */
const TextDimMask = memo(function TextDimMask({ isPulsing, ...shapes }: RegionsProps & { isPulsing: boolean }) {
  // The id must be unique in the page, because `url(#…)` looks it up in the whole document.
  const maskId = useId();
  // White parts of a mask keep the dark layer. The word shapes have SVG's default black fill and
  // so cut holes into it.
  return (
    <svg className={styles.dim} data-pulsing={isPulsing ? '' : undefined} aria-hidden>
      <mask id={maskId}>
        <rect width="100%" height="100%" fill="white" />
        <RegionShapes {...shapes} radius={0} />
      </mask>
      <rect width="100%" height="100%" mask={`url(#${maskId})`} />
    </svg>
  );
});

/** Band of light that moves once across the copied words. */
function CopyHighlightSweep(shapes: RegionsProps) {
  // The first SVG only defines the clip path. The element after it uses the path by its id, so the
  // light shows only inside the words.
  const clipId = useId();
  return (
    <>
      <svg className={styles.cover} aria-hidden>
        <clipPath id={clipId}>
          <RegionShapes {...shapes} radius={3} />
        </clipPath>
      </svg>
      <div className={styles.cover} style={{ clipPath: `url(#${clipId})` }}>
        <div className={styles.sweep} />
      </div>
    </>
  );
}

/**
 * Thanks to `memo`, a drag redraws only the words whose selected state changes, as long as the
 * region objects stay the same.
 */
const Word = memo(function Word({ region, isSelected }: { region: MappedTextRegion; isSelected: boolean }) {
  return (
    <span className={styles.word} data-selected={isSelected ? '' : undefined} style={placeStyle(region.box)}>
      {region.text}
    </span>
  );
});

interface TextSelectionOverlayProps {
  editor: CaptureEditorHandle;
  selection: TextSelection;
  metrics: CaptureCanvasMetrics;
}

/** Selects text on the screenshot: a drag selects lines, or words with Cmd or Ctrl. Shift adds to the selection. */
export function TextSelectionOverlay({ editor, selection, metrics }: TextSelectionOverlayProps) {
  // The radius is stored in canvas pixels and has to be scaled to the size on the screen.
  const borderRadius = useStore(editor.store, ({ data }) => data.settings.video.borderRadius) * displayScaleOf(metrics);
  const { regions, selected, select, highlight } = selection;
  const [dragged, setDragged] = useState<Rectangle | null>(null);
  const startGesture = useCanvasGesture();
  const { width, height } = rectToPixels(metrics.imageRect, metrics);

  function startSelecting(press: PointerEvent): void {
    // Clamping lets a drag that leaves the screenshot go on selecting up to its edge.
    const onImage = (point: Point) => clampPoint(mapPointBetweenRects(point, metrics.imageRect, FULL_CROP_REGION));
    const start = locatePress(press);
    // Must be read before the first `selectUpTo` replaces the selection.
    const before = selected.map(({ index }) => index);
    const kept = press.shiftKey ? before : [];
    const unit = press.metaKey || press.ctrlKey ? 'word' : 'line';
    function selectUpTo(point: Point): Rectangle {
      const area = rectBetween(onImage(start), onImage(point));
      // Each step starts again from `kept`, so dragging back releases words. With Shift, an index
      // can occur in both lists.
      select([...kept, ...pickRegions(regions, area, unit)]);
      return area;
    }
    // A press without movement already selects the line or word under it. Beside the text it picks
    // nothing, which clears the selection unless Shift is held.
    selectUpTo(start);
    startGesture(press, {
      onStep: ({ point }) => setDragged(selectUpTo(point)),
      onEnd(last, isCancelled) {
        if (!isCancelled && last) selectUpTo(last.point);
        // A gesture cancelled before any step gets the earlier selection back. One cancelled later
        // keeps what its last step selected.
        if (isCancelled && !last) select(before);
        setDragged(null);
      },
    });
  }

  // Compares by identity, so `selected` must hold the same objects as `regions`.
  const chosen = new Set(selected);
  // The highlight's id is part of the keys below. A new copy therefore remounts the mask and the
  // sweep, and their animations start afresh even for the same words.
  return (
    <div
      className={styles.area}
      data-text-selection
      style={{ ...placeStyle(metrics.imageRect), borderRadius }}
      onPointerDown={startSelecting}
    >
      <TextDimMask
        key={`dim-${highlight?.id}`}
        regions={regions}
        width={width}
        height={height}
        isPulsing={!!highlight}
      />
      {regions.map((region) => (
        <Word key={region.index} region={region} isSelected={chosen.has(region)} />
      ))}
      {dragged && <div className={styles.dragged} style={placeStyle(dragged)} />}
      {highlight && <CopyHighlightSweep key={highlight.id} regions={highlight.regions} width={width} height={height} />}
    </div>
  );
}
