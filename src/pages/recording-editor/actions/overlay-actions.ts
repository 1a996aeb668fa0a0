import type { Rectangle } from '#contracts/base/geometry';
import type { Patch } from '#contracts/base/patch';
import type { VideoTime } from '#contracts/base/time-axes';
import { trackEvent } from '#page-services/diagnostics/analytics';
import { findSegmentCoveringTime } from '#render-model/timeline/timeline-time';
import {
  addOverlay,
  getOverlays,
  moveOverlay,
  OVERLAY_KIND_CONFIGS,
  type OverlayKind,
  type OverlayOfKind,
  removeOverlay,
  resizeOverlay,
  updateOverlay,
} from '../document/overlay-edits';
import { findById } from '../document/pieces';
import type { Editor } from '../editor/editor';
import { getSelectedOverlayId } from '../editor/selection';
import { withCaptionSettingsClosed } from './select-item';
import type { Transport } from './transport';

export function createOverlayActions<Kind extends OverlayKind>(editor: Editor, transport: Transport, kind: Kind) {
  const selectAlone = withCaptionSettingsClosed(editor, (id) => editor.selection.selectOverlay(kind, id));
  const setEditing = (isEditing: boolean) => editor.setView({ editedOverlayKind: isEditing ? kind : null });

  /**
   * Selects an overlay and the segment under it, whose panel lists its overlays. If the overlay lies over several
   * segments, the one at `time` is selected, which defaults to the playhead.
   */
  function select(id: string | null, time: VideoTime | null = null): void {
    selectAlone(id);
    const overlay = findById(getOverlays(editor.getDocument(), kind), id);
    if (!overlay) return;
    const { videoSegments } = editor.getDocument();
    const picked = time ?? transport.getPlayheadVideoTime();
    const isUnderOverlay = picked > overlay.startTime && picked < overlay.endTime;
    const segment = findSegmentCoveringTime(videoSegments, isUnderOverlay ? picked : overlay.startTime, [], {
      preferBoundary: 'later',
    });
    editor.selection.setFields({ selectedSegmentId: segment?.id ?? null });
  }

  return {
    select,
    setEditing,
    openSettings(id: string): void {
      select(id);
      setEditing(true);
    },
    openFromLayers(id: string): void {
      selectAlone(id);
      setEditing(true);
    },

    addAtPlayhead(): void {
      editor.finishPendingWork();
      const id = crypto.randomUUID();
      // Begins with the displayed picture. A blur that begins later would show that picture in an export.
      const startTime = editor.store.getPictureStart(transport.getPlayheadVideoTime());
      if (!editor.edit((document) => addOverlay(document, kind, id, startTime))) return;
      select(id);
      setEditing(OVERLAY_KIND_CONFIGS[kind].setIsEditingAfterAdd);
      editor.setView({ hasNewText: kind === 'text' });
      transport.showNewOverlay(findById(getOverlays(editor.getDocument(), kind), id)!);
      trackEvent('recording_asset_added', { type: `${kind}_overlay` });
    },
    // Changes an overlay. `frameAspect` is the aspect ratio of the displayed clip if it differs from the clip where the
    // overlay begins.
    update: (id: string, patch: Patch<OverlayOfKind[Kind]>, frameAspect?: number) =>
      editor.edit((document) => updateOverlay(document, kind, id, patch, frameAspect)),
    remove(id: string): void {
      const isSelected = getSelectedOverlayId(editor.getSelection()) === id;
      editor.edit((document) => removeOverlay(document, kind, id));
      // Deselects the segment, which was selected with the overlay. The next press of Delete would remove the segment.
      if (isSelected) editor.selection.setFields({ selectedSegmentId: null });
    },
    move: (id: string, x: number, y: number, frameAspect?: number) =>
      editor.edit((document) => moveOverlay(document, kind, id, { x, y }, frameAspect)),
    resize: (id: string, box: Rectangle, frameAspect?: number) =>
      editor.edit((document) => resizeOverlay(document, kind, id, box, frameAspect)),
  };
}
