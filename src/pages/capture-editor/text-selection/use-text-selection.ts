import { useEffect, useMemo, useState } from 'react';
import type { Size } from '#contracts/base/geometry';
import type { OcrTextRegion } from '#contracts/capture/screenshot';
import type { CaptureManifest } from '#contracts/project/capture-manifest';
import { logError } from '#page-services/diagnostics/error-log';
import { copyTextToClipboard } from '#page-services/window/copy-text-to-clipboard';
import { isKeyForEditor } from '../controller/use-capture-keyboard';
import type { CaptureCanvasMetrics } from '../geometry/canvas-metrics';
import { joinOcrText, type MappedTextRegion, mapTextRegions, resolveVisibility } from './text-regions';

/** State of the "Select text" tool, for its overlay and its copy bar. */
export interface TextSelection {
  regions: readonly MappedTextRegion[];
  selected: readonly MappedTextRegion[];
  select(indexes: readonly number[]): void;
  /** Words that were last copied from the bar. Each copy has a new id, which restarts the animations. */
  highlight: { id: number; regions: readonly MappedTextRegion[] } | null;
  showCopied(regions: readonly MappedTextRegion[]): void;
}

/** Copies the text of the given words. Returns whether there was any text and it has reached the clipboard. */
export async function copyRegions(regions: readonly MappedTextRegion[]): Promise<boolean> {
  const text = joinOcrText(regions);
  if (!text) return false;
  try {
    await copyTextToClipboard(text);
    return true;
  } catch (error) {
    logError('capture-editor', error, 'copy recognised text');
    return false;
  }
}

/** Returns the text selection, or null if no word is visible. `document` is null while the tool is off. */
export function useTextSelection(
  recognizedText: readonly OcrTextRegion[] | null,
  pngSize: Size,
  metrics: CaptureCanvasMetrics | null,
  document: CaptureManifest | null,
): TextSelection | null {
  const recognized = document && recognizedText;
  const [indexes, select] = useState<readonly number[]>([]);
  const [highlight, setHighlight] = useState<TextSelection['highlight']>(null);
  const regions = useMemo(() => {
    if (!recognizedText || !metrics || !document) return [];
    return mapTextRegions(recognizedText, pngSize, metrics.sourceCrop, resolveVisibility(document, metrics));
  }, [recognizedText, pngSize, metrics, document]);
  const selected = useMemo(() => {
    const chosen = new Set(indexes);
    return regions.filter(({ index }) => chosen.has(index));
  }, [regions, indexes]);

  useEffect(() => {
    if (!recognized) return;
    const clearOutside = ({ target }: PointerEvent) => {
      if (!(target instanceof Element && target.closest('[data-text-selection]'))) select([]);
    };
    window.addEventListener('pointerdown', clearOutside, true);
    return () => {
      window.removeEventListener('pointerdown', clearOutside, true);
      select([]);
      setHighlight(null);
    };
  }, [recognized]);

  useEffect(() => {
    if (selected.length === 0) return;
    function copyByKey(event: KeyboardEvent): void {
      const isCopy = (event.metaKey || event.ctrlKey) && !event.altKey && event.key.toLowerCase() === 'c';
      if (!isCopy || !isKeyForEditor(event) || !joinOcrText(selected)) return;
      event.preventDefault();
      event.stopPropagation();
      void copyRegions(selected);
    }
    // Listens in the capture phase, so that the shortcut copies the text and not the selected layers.
    window.addEventListener('keydown', copyByKey, true);
    return () => window.removeEventListener('keydown', copyByKey, true);
  }, [selected]);

  if (regions.length === 0) return null;
  const showCopied: TextSelection['showCopied'] = (copied) =>
    setHighlight((last) => ({ id: (last?.id ?? 0) + 1, regions: copied }));
  return { regions, selected, select, highlight, showCopied };
}
