/*
 * Adds, moves, changes and removes title cards and the layers on them. Commands that add something
 * create its id first, edit the document with it and then select the new item by the same id.
 * Adding at the playhead looks for a nearby edge, may split a segment, and then goes through the
 * plain add.
 */
import type { Patch } from '#contracts/base/patch';
import type { FillerBlock, FillerLayer } from '#contracts/project/filler-block';
import { trackEvent } from '#page-services/diagnostics/analytics';
import {
  addCard,
  addCardLayer,
  getSlotAtTime,
  type LayerPatch,
  moveCard,
  removeCard,
  removeCardLayer,
  updateCard,
  updateCardLayer,
} from '../document/card-edits';
import { findCardEdge } from '../document/segment-edits';
import type { Editor } from '../editor/editor';
import { WHOLE_CARD } from '../editor/selection';
import type { createSegmentActions } from './segment-actions';
import { withCaptionSettingsClosed } from './select-item';
import type { Transport } from './transport';

export function createCardActions(
  editor: Editor,
  transport: Transport,
  segments: ReturnType<typeof createSegmentActions>,
) {
  const { selectFillerBlock, selectFillerLayer, setFields } = editor.selection;
  // Sets only the layer field, so the card itself stays selected.
  const clearLayerSelection = () => setFields({ selectedFillerLayer: WHOLE_CARD });

  function add(slot: number): void {
    // Comes before the edit, so that the card is added to a document that includes the finished
    // work.
    editor.finishPendingWork();
    const id = crypto.randomUUID();
    editor.edit((document) => addCard(document, { id, slot }));
    selectFillerBlock(id);
    transport.showNewCard(id);
    trackEvent('recording_asset_added', { type: 'transition' });
  }

  return {
    add,
    select: withCaptionSettingsClosed(editor, selectFillerBlock),
    move: (id: string, slot: number) => editor.edit((document) => moveCard(document, id, slot)),
    update: (id: string, patch: Patch<FillerBlock>) => editor.edit((document) => updateCard(document, id, patch)),
    remove: (id: string) => editor.edit((document) => removeCard(document, id)),

    /** Adds a title card at the playhead. Splits the segment there, unless the playhead is at a cut. */
    addAtPlayhead(): void {
      // Must come before the playhead and document are read, or the edge would be searched in an
      // outdated state.
      editor.finishPendingWork();
      const { currentTime } = editor.store.getSnapshot();
      const edge = findCardEdge(editor.getDocument(), currentTime, editor.getView().clickReachSeconds);
      // Compares with null because an edge at time 0 counts as found. Without an edge the split
      // runs, and a true result from it ends the command before a card is added.
      if (edge === null && segments.splitBeforePicture(currentTime, true)) return;
      // Fetches the document again, so that the slot is determined after a split made just above.
      add(getSlotAtTime(editor.getDocument(), edge ?? currentTime));
    },

    addLayer(id: string, type: FillerLayer['type']): void {
      const layerId = crypto.randomUUID();
      // If the edit reports no change, the new id belongs to no layer and must not be selected.
      if (!editor.edit((document) => addCardLayer(document, id, layerId, type))) return;
      selectFillerLayer(id, layerId);
      editor.setView({ hasNewText: type === 'text' });
    },
    updateLayer: (id: string, layerId: string, patch: LayerPatch) =>
      editor.edit((document) => updateCardLayer(document, id, layerId, patch)),
    removeLayer(id: string, layerId: string): void {
      editor.edit((document) => removeCardLayer(document, id, layerId));
      // Falls back to the whole card, because the selection could otherwise keep the id of the
      // removed layer.
      clearLayerSelection();
    },
    selectLayer: selectFillerLayer,
    clearLayerSelection,
  };
}
