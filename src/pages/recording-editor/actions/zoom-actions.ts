/*
 * Builds the zoom commands of an editor. Document changes go to `editor.edit` as functions that
 * take the current document, while selecting a zoom goes through `editor.selection` and isn't part
 * of the edit. Adding zooms, by hand or from suggestions, also sends an analytics event, but only
 * after an edit that reports success.
 */
import type { Patch } from '#contracts/base/patch';
import type { RecordingTime } from '#contracts/base/time-axes';
import type { ZoomPoint } from '#contracts/project/zoom-point';
import { trackEvent } from '#page-services/diagnostics/analytics';
import type { Span } from '#render-model/timeline/timeline-spans';
import { findById } from '../document/pieces';
import { addSuggestedZooms, addZoom, createZoomPoint, removeZoom, updateZoom } from '../document/zoom-edits';
import type { Editor, HistoryMode } from '../editor/editor';
import { withCaptionSettingsClosed } from './select-item';

export function createZoomActions(editor: Editor) {
  const update = (id: string, patch: Patch<ZoomPoint>) => editor.edit((document) => updateZoom(document, id, patch));

  return {
    update,
    select: withCaptionSettingsClosed(editor, editor.selection.selectZoom),
    remove: (id: string) => editor.edit((document) => removeZoom(document, id)),

    /** Adds a zoom. The default range is where the timeline offers one. */
    add(range: Span<RecordingTime> | null = editor.getView().zoomCandidate): void {
      const point = range && createZoomPoint(editor.getDocument(), range);
      // The point is created before the edit, so its id is known for selecting it afterwards.
      // Without a range or a point, or if the edit reports no change, nothing is selected and no
      // event is sent.
      if (!point || !editor.edit((document) => addZoom(document, point))) return;
      editor.selection.selectZoom(point.id);
      trackEvent('zoom_added', { method: 'manual' });
    },

    applySuggestions(history: HistoryMode = 'debounced'): void {
      if (!editor.edit(addSuggestedZooms, { history })) return;
      trackEvent('zoom_added', { method: 'auto_suggested', count: editor.getDocument().zoomPoints.length });
    },

    /** Sets the centre of the selected zoom, unless the zoom follows the cursor or uses the grid. */
    setCenter(centerX: number, centerY: number): void {
      const zoom = findById(editor.getDocument().zoomPoints, editor.getSelection().selectedZoomId);
      // Also does nothing if no zoom is found for the selected id, because `zoom?.mode` is then
      // undefined.
      if (zoom?.mode === 'manual' && zoom.zoomPositionMode === 'video-based') update(zoom.id, { centerX, centerY });
    },
  };
}
