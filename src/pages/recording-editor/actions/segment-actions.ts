/*
 * Turns the user's commands on clips into edits of the document and into the changes of selection,
 * playhead and view that go with them. Splits and joins replace clips by new ones, so they pass
 * through a helper that lets the selection follow. Split, move and remove first finish pending
 * work, since a trim that waits in the view would change the ranges they rely on. Such a trim is
 * proposed, changed and discarded here, and stays out of the document's clips until it is applied.
 */
import { getOwn } from '#contracts/base/get-own';
import type { Patch } from '#contracts/base/patch';
import type { VideoTime } from '#contracts/base/time-axes';
import type { VideoSegment } from '#contracts/project/video-segment';
import { trackEvent } from '#page-services/diagnostics/analytics';
import { findSegmentCoveringTime } from '#render-model/timeline/timeline-time';
import { addCard } from '../document/card-edits';
import { findById, merge } from '../document/pieces';
import type { Edit } from '../document/recording-project';
import {
  deleteSegment,
  findSplitIndex,
  moveSegment,
  resetSegmentTrim,
  setSegmentCursorHidden,
  setSegmentPadding,
  splitSegment,
  updateSegment,
  widenTrimBaseline,
} from '../document/segment-edits';
import { connectSegments } from '../document/segment-joins';
import type { Editor } from '../editor/editor';
import type { PendingSegmentTrim } from '../editor/view-state';
import { withCaptionSettingsClosed } from './select-item';
import type { Transport } from './transport';

export function createSegmentActions(editor: Editor, transport: Transport) {
  const select = withCaptionSettingsClosed(editor, editor.selection.selectSegment);

  /** Applies an edit that replaces segments. Then selects the new segments that begin where the selected ones began. */
  function editKeepingSelection(change: Edit): boolean {
    // Taken before the edit, because the replaced ids can no longer be found in the document
    // afterwards.
    const { document: before, selection } = editor.getState();
    if (!editor.edit(change)) return false;
    const follow = (track: 'videoSegments' | 'cameraSegments', id: string | null) => {
      const item = findById<VideoSegment>(before[track], id);
      // An id that is not found in this track stays selected as it is.
      if (!item) return id;
      const items: readonly VideoSegment[] = editor.getDocument()[track];
      // At a cut, one clip's end can equal the next one's start. The later clip is the one that
      // begins there.
      return findSegmentCoveringTime(items, item.startTime, [], { preferBoundary: 'later' })?.id ?? null;
    };
    editor.selection.setFields({
      selectedSegmentId: follow('videoSegments', selection.selectedSegmentId),
      selectedAudioSegmentId: follow('videoSegments', selection.selectedAudioSegmentId),
      selectedCameraSegmentId: follow('cameraSegments', selection.selectedCameraSegmentId),
    });
    return true;
  }

  /** Splits the segment at a time. Returns false if there is no segment, or if a part would be too short. */
  function split(time: VideoTime, withCard = false, cutTime = time): boolean {
    // Must come before the search, which depends on where a waiting trim puts the clip's edges.
    editor.finishPendingWork();
    // The search gives -1 if nothing can be split, which makes the slot 0. Otherwise the slot is
    // the new cut: splitting the clip at index 0 gives slot 1.
    const slot = findSplitIndex(editor.getDocument(), time) + 1;
    if (slot === 0) return false;
    const id = crypto.randomUUID();
    // Whether a split is possible was judged at `time`, but the cut is made at `cutTime`. The card
    // is added in the same edit as the split.
    editKeepingSelection((document) =>
      withCard ? addCard(splitSegment(document, cutTime), { id, slot }) : splitSegment(document, cutTime),
    );
    if (withCard) {
      editor.selection.selectFillerBlock(id);
      transport.showNewCard(id);
      trackEvent('recording_asset_added', { type: 'transition' });
    }
    trackEvent('timeline_segment_split');
    return true;
  }

  /** Splits at the start of the picture at a time. A later cut would leave that picture in both parts. */
  function splitBeforePicture(time: VideoTime, withCard = false): boolean {
    // Needed although `split` does the same, because the start of the picture is looked up before
    // `split` runs.
    editor.finishPendingWork();
    return split(time, withCard, editor.store.getPictureStart(time));
  }

  function splitAtPlayhead(): boolean {
    editor.finishPendingWork();
    const { currentTime, isPlaying } = editor.store.getSnapshot();
    const cutTime = editor.store.getPictureStart(currentTime);
    const isSplit = split(currentTime, false, cutTime);
    // Puts a paused playhead on the cut itself. During playback, the seek would make the picture
    // jump back.
    if (isSplit && !isPlaying && cutTime !== currentTime) transport.seek(cutTime);
    return isSplit;
  }

  const discardPendingTrim = () => editor.setView({ pendingSegmentTrim: null, allowedTrimRange: null });

  function resetTrim(id: string): void {
    editor.edit((document) => resetSegmentTrim(document, id));
    // A trim that waits for another clip is left alone.
    if (editor.getView().pendingSegmentTrim?.segmentId === id) discardPendingTrim();
  }

  return {
    select,
    split,
    splitBeforePicture,
    splitAtPlayhead,
    canSplitAt: (time: VideoTime) => findSplitIndex(editor.getDocument(), time) >= 0,
    update(id: string, patch: Patch<VideoSegment>): boolean {
      const isChanged = editor.edit((document) => updateSegment(document, id, patch));
      // Ends the drag of an edge, during which the playhead may stay in trimmed footage. It must not stay there after
      // an undo.
      editor.setView({ allowedTrimRange: null });
      return isChanged;
    },
    resetTrim,
    // Zero is a padding of the clip's own. Undefined removes it, and the clip follows the
    // project's padding again.
    setPadding: (id: string, padding: number | undefined) =>
      editor.edit((document) => setSegmentPadding(document, id, padding)),
    setCursorHidden: (id: string, isHidden: boolean) =>
      editor.edit((document) => setSegmentCursorHidden(document, id, isHidden)),
    move(id: string, toIndex: number, beforeCardId?: string, afterCardId?: string): boolean {
      editor.finishPendingWork();
      return editor.edit((document) => moveSegment(document, { id, toIndex, beforeCardId, afterCardId }));
    },

    connect(leftId: string, rightId: string): void {
      const trimmedId = editor.getView().pendingSegmentTrim?.segmentId;
      // A join gives the clips a new id, and the waiting trim would then name a clip that is gone.
      if (trimmedId === leftId || trimmedId === rightId) return;
      editKeepingSelection((document) => connectSegments(document, leftId, rightId));
    },

    remove(id: string): void {
      editor.finishPendingWork();
      const segment = findById(editor.getDocument().videoSegments, id);
      const { currentTime } = editor.store.getSnapshot();
      // The edit also fails for the last remaining clip, so at least one clip exists below.
      if (!segment || !editor.edit((document) => deleteSegment(document, id))) return;
      if (currentTime < segment.startTime || currentTime >= segment.endTime) return;
      const { sortedSegments } = editor.getTimeMaps();
      // If 5 to 9 is deleted with the playhead at 5.5, the playhead goes to the clip at 9. Behind
      // the last clip it goes to the end of what is left.
      const next = sortedSegments.find(({ startTime }) => startTime > segment.startTime);
      transport.seek(next?.startTime ?? sortedSegments.at(-1)!.endTime, { preservePlayback: true });
    },

    /** Shows a trim in the inspector, where the user applies or discards it. */
    requestTrim(proposal: PendingSegmentTrim): void {
      const id = proposal.segmentId;
      const proposed = { startTime: proposal.baselineStartTime, endTime: proposal.baselineEndTime };
      // Widens the stored baseline first and then reads it back, because it can be larger than the
      // proposed one. A proposal of 0 to 9 for a clip that plays 2 to 10 gives 0 to 10.
      editor.edit((document) => widenTrimBaseline(document, id, proposed));
      const baseline = getOwn(editor.getDocument().segmentTrimBaselines, id);
      if (!baseline) return;
      // Comes before the proposal is stored, since selecting another clip applies a trim that
      // waits.
      select(id);
      editor.setView({
        allowedTrimRange: null,
        pendingSegmentTrim: { ...proposal, baselineStartTime: baseline.startTime, baselineEndTime: baseline.endTime },
      });
    },
    updatePendingTrim(patch: Partial<PendingSegmentTrim>): void {
      const trim = editor.getView().pendingSegmentTrim;
      if (trim) editor.setView({ pendingSegmentTrim: merge(trim, patch) });
    },
    discardPendingTrim,
  };
}
