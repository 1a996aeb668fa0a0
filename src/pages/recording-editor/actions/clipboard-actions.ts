/* Commands that cut, copy, paste and duplicate items of the timeline. Each returns whether it did anything. */
import { measureFootage } from '#render-model/timeline/footage-map';
import { getFillerLayers } from '#render-model/title-cards/title-card-layers';
import { removeCameraSegment } from '../document/camera-edits';
import { addCard, findFreeSlotFromTime, removeCard } from '../document/card-edits';
import { type CopiedTimelineItem, type CopiedTitleCard, copyCamera, pasteItem } from '../document/clipboard-items';
import { getSegmentAudioSettings } from '../document/derived';
import { findById } from '../document/pieces';
import type { Edit } from '../document/recording-project';
import { findDeletedParts, getVoiceoverCameras } from '../document/voiceover-camera';
import { getZoomFootage, removeZoom } from '../document/zoom-edits';
import type { Editor } from '../editor/editor';
import { WHOLE_CARD } from '../editor/selection';
import type { createAudioActions } from './audio-actions';
import type { Transport } from './transport';

/**
 * Uses two fields of the view state. copiedTitleCard holds a card's content, and
 * copiedTimelineItem holds the item that was cut last. A cut card fills both: the second then has
 * only the kind 'filler', which sends the paste to pasteCard.
 */
export function createClipboardActions(
  editor: Editor,
  transport: Transport,
  audio: ReturnType<typeof createAudioActions>,
) {
  const editAtOnce = (change: Edit) => editor.edit(change, { history: 'immediate' });

  // Returns null if no card is selected. preferredLayer is the selected layer's id, or WHOLE_CARD.
  function readSelectedCard(): CopiedTitleCard | null {
    const { selectedFillerBlockId, selectedFillerLayer } = editor.getSelection();
    const card = findById(editor.getDocument().fillerBlocks, selectedFillerBlockId);
    return card && { card, preferredLayer: selectedFillerLayer };
  }

  // Clears the cut item because the paste key looks at that first and would insert it instead of
  // the card. Without a selected card, the clipboard stays as it was.
  function copyCard(): boolean {
    const copiedTitleCard = readSelectedCard();
    if (copiedTitleCard) editor.setView({ copiedTitleCard, copiedTimelineItem: null });
    return copiedTitleCard !== null;
  }

  function insertCard({ card, preferredLayer }: CopiedTitleCard, slot: number, afterId?: string): void {
    const id = crypto.randomUUID();
    editAtOnce((document) => addCard(document, { id, slot, content: card, afterId }));
    // Finds the layer by its position, because the new card's layers are read under its new id. If
    // the copied card's second layer was selected, index 1 selects the new card's second layer.
    // Without a match the index is -1, the lookup gives undefined, and the whole card is selected.
    const layerIndex = getFillerLayers(card).findIndex((layer) => layer.id === preferredLayer);
    editor.selection.selectFillerLayer(id, getFillerLayers({ ...card, id })[layerIndex]?.id ?? WHOLE_CARD);
  }

  /**
   * Inserts the copied title card after the selected one if the playhead is on it, otherwise into the next cut without
   * a title card.
   */
  function pasteCard(): boolean {
    // Must precede getState, whose document and selection are used below.
    editor.finishPendingWork();
    const { document, selection, view } = editor.getState();
    if (!view.copiedTitleCard) return false;
    const shown = editor.getTimeMaps().getFillerAtTimelineTime(transport.getPlayheadOutputTime());
    // With no card at the playhead, the left side is undefined, which doesn't equal the null of an
    // empty selection, so `after` is null.
    const after = shown?.id === selection.selectedFillerBlockId ? shown : null;
    const slot = after?.sequenceIndex ?? findFreeSlotFromTime(document, editor.store.getSnapshot().currentTime);
    if (slot !== null) insertCard(view.copiedTitleCard, slot, after?.id);
    return true;
  }

  // The item is built from the document as it was before `remove` runs, so it can still include
  // what the removal takes away. Returns true so that callers can pass it on as the result of the
  // command.
  function moveToClipboard(copiedTimelineItem: CopiedTimelineItem, remove: () => void): true {
    editor.setView({ copiedTimelineItem });
    remove();
    return true;
  }

  // Tries the whole card, the zoom, the sound and then the camera, and cuts the first that is
  // selected. A single layer of a card isn't cut.
  function cut(): boolean {
    const { document, selection } = editor.getState();
    const { selectedFillerBlockId: cardId, selectedAudioSegmentId: audioId } = selection;
    if (cardId !== null && selection.selectedFillerLayer === WHOLE_CARD) {
      // copyCard has to run first, because it sets copiedTimelineItem to null and would wipe the
      // 'filler' item.
      return (
        copyCard() && moveToClipboard({ kind: 'filler' }, () => editAtOnce((project) => removeCard(project, cardId)))
      );
    }
    const zoom = findById(document.zoomPoints, selection.selectedZoomId);
    if (zoom) {
      const seconds = measureFootage(getZoomFootage(document), zoom);
      return moveToClipboard({ kind: 'zoom', zoom, seconds }, () =>
        editAtOnce((project) => removeZoom(project, zoom.id)),
      );
    }
    // The id can belong to a voiceover or to a video segment's own sound, and the lookup tells
    // which. A voiceover also takes along its cameras and deleted parts. A segment's sound stores
    // only its segment id, settings and muted state.
    if (audioId !== null) {
      const clip = findById(document.voiceoverSegments, audioId);
      const settings = getSegmentAudioSettings(document, audioId);
      const muted = document.removedVideoAudioSegmentIds.includes(audioId);
      return moveToClipboard(
        clip
          ? {
              kind: 'voiceover',
              clip,
              settings: document.audioTrackSettings,
              cameras: getVoiceoverCameras(document, clip).map((camera) => copyCamera(document, camera)),
              deletedParts: findDeletedParts(document, clip) ?? [],
            }
          : { kind: 'video-audio', segmentId: audioId, settings, muted },
        () => audio.remove(audioId),
      );
    }
    const camera = findById(document.cameraSegments, selection.selectedCameraSegmentId);
    if (!camera) return false;
    return moveToClipboard({ kind: 'camera', ...copyCamera(document, camera) }, () =>
      editAtOnce((project) => removeCameraSegment(project, camera.id)),
    );
  }

  function pasteCutItem(item: CopiedTimelineItem): boolean {
    if (item.kind === 'filler') return pasteCard();
    editor.finishPendingWork();
    // A video segment's sound is pasted under the id of its segment. Other items get a new id, so
    // that pasting twice doesn't create two items with one id.
    const id = item.kind === 'video-audio' ? item.segmentId : crypto.randomUUID();
    // Stops before selecting if the edit changed nothing, because no item would have the new id.
    if (!editAtOnce((document) => pasteItem(document, item, id, transport.getPlayheadOutputTime()))) return false;
    const { selectZoom, selectCameraSegment, selectAudioSegment } = editor.selection;
    (item.kind === 'zoom' ? selectZoom : item.kind === 'camera' ? selectCameraSegment : selectAudioSegment)(id);
    return true;
  }

  // Inserts the copy into the original's slot, right after it, and leaves the clipboard's content
  // alone.
  function duplicateCard(): boolean {
    editor.finishPendingWork();
    const copy = readSelectedCard();
    if (copy) insertCard(copy, copy.card.sequenceIndex, copy.card.id);
    return copy !== null;
  }

  return { cut, pasteCutItem, copyCard, pasteCard, duplicateCard };
}
