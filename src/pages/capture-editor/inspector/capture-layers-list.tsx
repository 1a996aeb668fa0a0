/*
 * Shows the layers of a capture as rows: a fixed row for the screenshot, which starts cropping it,
 * and below it a row for each layer of the document. The layers and the selection are read from
 * the editor's store. A click on a layer's row reports the layer's reference and the state of the
 * Shift key to the editor; the resulting selection comes back through the store and marks the rows
 * as pressed.
 */
import { CornerDownRight, Scan } from 'lucide-react';
import { memo } from 'react';
import { useStore } from '#page-services/store';
import { Label } from '#ui-kit/fields/label.tsx';
import type { CaptureEditorHandle } from '../controller/capture-editor-handle';
import {
  type CaptureLayerKind,
  type CaptureLayerRef,
  type CaptureLayerSnapshot,
  containsLayerRef,
  listLayers,
  refOf,
} from '../document/layers';
import { resolveTextDisplay } from '../geometry/text-geometry';
import { captureTools } from '../tools/capture-tools';
import styles from './inspector.module.css';

/**
 * Rows are grouped by kind in this order. A kind that is missing here would get -1 from `indexOf`
 * and come before the annotations.
 */
const LISTED_ORDER: readonly CaptureLayerKind[] = ['annotation', 'image', 'blur', 'text', 'shape'];
const PLAIN_LABELS = { annotation: 'Annotation', image: 'Image overlay', blur: 'Blur overlay' };

function labelOf({ kind, data }: CaptureLayerSnapshot): string {
  // Collapses line breaks and runs of spaces, so that a text of several lines gives a label of one
  // line. A blank text is listed under the default text.
  if (kind === 'text') return `Text · ${resolveTextDisplay(data).replace(/\s+/g, ' ').trim()}`;
  if (kind !== 'shape') return PLAIN_LABELS[kind];
  return data.kind === 'numbered' ? `Marker ${data.number ?? 1}` : captureTools[data.kind].label;
}

interface CaptureLayerRowProps extends CaptureLayerRef {
  icon: keyof typeof captureTools;
  label: string;
  isSelected: boolean;
  onSelect: CaptureEditorHandle['selectLayerInList'];
}

/**
 * The kind and id arrive as separate props instead of one reference object, because `memo`
 * compares each prop by identity. A row skips rendering while these values and `onSelect` stay the
 * same.
 */
const CaptureLayerRow = memo(function CaptureLayerRow({
  kind,
  id,
  icon,
  label,
  isSelected,
  onSelect,
}: CaptureLayerRowProps) {
  return (
    <button
      type="button"
      className={styles.row}
      aria-pressed={isSelected}
      onClick={({ shiftKey }) => onSelect({ kind, id }, shiftKey)}
    >
      <CornerDownRight size={18} opacity={0.4} />
      {captureTools[icon].icon}
      <span className={styles.label}>{label}</span>
    </button>
  );
});

/** List of the screenshot and all layers on it. */
export function CaptureLayersList({ editor }: { editor: CaptureEditorHandle }) {
  const data = useStore(editor.store, (state) => state.data);
  const selection = useStore(editor.store, (state) => state.selectedLayers);
  // The sort is stable, so layers of the same kind keep the order in which `listLayers` returns
  // them.
  const layers = listLayers(data).sort((a, b) => LISTED_ORDER.indexOf(a.kind) - LISTED_ORDER.indexOf(b.kind));
  return (
    <section aria-label="Layers" className={styles.layers} data-has-selection={selection.length > 0 ? '' : undefined}>
      <Label>Layers</Label>
      <button type="button" className={styles.row} onClick={() => editor.enterCropMode('screenshot')}>
        <Scan size={18} />
        <span className={styles.label}>Screenshot</span>
        <span className={styles.pill}>Crop Image</span>
      </button>
      {layers.map((layer) => (
        <CaptureLayerRow
          key={`${layer.kind}:${layer.data.id}`}
          {...refOf(layer)}
          icon={layer.kind === 'shape' ? layer.data.kind : layer.kind}
          label={labelOf(layer)}
          isSelected={containsLayerRef(selection, refOf(layer))}
          onSelect={editor.selectLayerInList}
        />
      ))}
    </section>
  );
}
