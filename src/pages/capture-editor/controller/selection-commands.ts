/*
 * Turns user actions on layers into edits of the store's document and changes of its selection.
 * Commands that patch the selected layers mostly go through editSelection, which reads the
 * selection, builds one update per layer and stores them under a key made from the action and the
 * selection. Moves, resizes and alignments also need the measured canvas from the view state and
 * do nothing while that is null. Copied layers stay in a variable of the closure, so they outlive
 * a restart of the store.
 */
import type { Point, Rectangle } from '#contracts/base/geometry';
import type { CaptureManifest, PngSize } from '#contracts/project/capture-manifest';
import { FULL_CROP_REGION } from '#render-model/frame/canvas-crop';
import { rectsTouch } from '#shared/boxes/unit-geometry.ts';
import type { AlignAxis, AlignPosition } from '#ui-kit/buttons/capture-align-buttons.tsx';
import { flattenCaptureManifest } from '../document/flatten';
import {
  adaptCopiesToSavedPng,
  type CopiedLayers,
  copyLayers,
  listShownLayers,
  placeCopies,
} from '../document/framing';
import { deleteLayers, insertLayers, updateLayers } from '../document/layer-edits';
import {
  alignLayer,
  isNegligibleMove,
  limitGroupMove,
  moveIntoView,
  moveLayer,
  resizeLayer,
  resolveLayerBox,
} from '../document/layer-moves';
import {
  type AnnotationEdit,
  type CaptureLayerRecords,
  type CaptureLayerRef,
  type CaptureLayerSnapshot,
  type CaptureLayerUpdate,
  containsLayerRef,
  findLayers,
  type LayerPatch,
  type PatchedLayerKind,
  refOf,
  sameLayerRef,
} from '../document/layers';
import type { CaptureCanvasMetrics } from '../geometry/canvas-metrics';
import type { EditorContext } from './editor-context';

/**
 * Returns a key for an edit. Successive edits with the same key join one undo step, but only while the selection stays
 * the same.
 */
const selectionGroup = (name: string, selection: readonly CaptureLayerRef[]): string =>
  `${name}:${selection.map(({ kind, id }) => `${kind}:${id}`).join('|')}`;

/**
 * Sorting makes the result independent of the order of the fields: `{ width, color }` and `{
 * color, width }` both give "color,width". Only names count, so successive values of one field
 * share a key.
 */
const fieldNamesOf = (record: object) => Object.keys(record).sort().join(',');

/** Creates the commands that select layers or change all selected ones. */
export function createSelectionCommands({ store, view }: EditorContext) {
  // Null until the first copy, which canPaste reports. Pasting leaves it in place, so the same
  // copies can be pasted again.
  let clipboard: CopiedLayers | null = null;

  const getSelection = () => store.getState().selectedLayers;
  const getSelectedLayers = () => findLayers(store.getDocument(), getSelection());

  // A null from `edit` leaves that layer out, since flatMap drops the empty array put in its
  // place.
  function editSelection(name: string, edit: (layer: CaptureLayerSnapshot) => CaptureLayerUpdate | null): void {
    const updates = getSelectedLayers().flatMap((layer) => edit(layer) ?? []);
    store.edit((document) => updateLayers(document, updates), selectionGroup(name, getSelection()));
  }

  function placeSelection(
    name: string,
    place: (layer: CaptureLayerSnapshot, metrics: CaptureCanvasMetrics) => CaptureLayerUpdate | null,
  ): void {
    const { metrics } = view.getState();
    if (metrics) editSelection(name, (layer) => place(layer, metrics));
  }

  // The whole group gets one common step, limited for all layers together, so that they keep their
  // distances to each other. A negligible step makes no edit.
  function moveSelection(name: string, by: Point): void {
    const { metrics } = view.getState();
    const allowed = metrics && limitGroupMove(getSelectedLayers(), by, metrics);
    if (allowed && !isNegligibleMove(allowed)) placeSelection(name, (layer) => moveLayer(layer, allowed, metrics));
  }

  // Additive selection toggles. With A and B selected, choosing B leaves one ref fewer, so A
  // remains; choosing C removes nothing, so C is appended. Without `isAdditive` the comparison
  // starts from an empty list, so the layer always ends up as the only one selected.
  function selectLayerInList(layer: CaptureLayerRef, isAdditive: boolean): void {
    view.update({ isColorPanelOpen: false, editingTextLayerId: null });
    const selection = isAdditive ? getSelection() : [];
    const others = selection.filter((ref) => !sameLayerRef(ref, layer));
    store.selectLayers(others.length < selection.length ? others : [...selection, layer]);
  }

  function deleteSelection(): void {
    view.update({ editingTextLayerId: null });
    store.edit((document) => deleteLayers(document, getSelection()));
  }

  function clearSelection(): void {
    if (getSelection().length > 0) store.selectLayers([]);
  }

  /** Copies the selected layers to the editor's own clipboard, not to the system's. */
  function copySelection(): void {
    clipboard = copyLayers(store.getDocument(), getSelection());
  }

  // Finds nothing while the canvas is unmeasured, because layer boxes can't be resolved then. One
  // touching edge region is enough for a hit; the layer needn't lie wholly inside.
  function findLayersIn(area: Rectangle): CaptureLayerRef[] {
    const { metrics } = view.getState();
    const isHit = (layer: CaptureLayerSnapshot) => {
      const box = metrics && resolveLayerBox(layer, metrics);
      return box !== null && rectsTouch(box, area);
    };
    return listShownLayers(store.getDocument()).filter(isHit).map(refOf);
  }

  /**
   * Moves pasted layers into the visible part of the canvas if none of them is visible. Pasting would seem to have
   * failed otherwise.
   */
  function bringSelectionIntoView(metrics: CaptureCanvasMetrics): void {
    // A cropped canvas shows only its crop region, so a layer outside that region counts as
    // invisible.
    const room = store.getDocument().canvasCropRegion ?? FULL_CROP_REGION;
    const shown = findLayersIn(room);
    if (getSelection().some((ref) => containsLayerRef(shown, ref))) return;
    const updates = moveIntoView(getSelectedLayers(), room, metrics);
    // The null key gives this move no undo step of its own. The function works on the selection,
    // so the paste must have selected the new layers before.
    store.edit((document) => updateLayers(document, updates), null);
  }

  return {
    selectLayerInList,
    copySelection,
    deleteSelection,
    clearSelection,

    /** Selects a pressed layer. If already selected, the others stay selected, too, so that all can be dragged. */
    selectLayerOnCanvas(layer: CaptureLayerRef, isAdditive: boolean) {
      // With A and B selected, a plain press on B keeps both, whereas selectLayerInList would
      // reduce the selection to B.
      if (isAdditive || !containsLayerRef(getSelection(), layer)) selectLayerInList(layer, isAdditive);
      else view.update({ isColorPanelOpen: false, editingTextLayerId: null });
    },

    // Unlike a press, an additive marquee never deselects: with A and B kept and B and C hit, the
    // result is A, B, C without a duplicate. A plain marquee that hits nothing clears the
    // selection.
    selectInMarquee(marquee: Rectangle, isAdditive: boolean) {
      const kept = isAdditive ? getSelection() : [];
      const hits = findLayersIn(marquee);
      view.update({ isColorPanelOpen: false });
      store.selectLayers([...kept, ...hits.filter((hit) => !containsLayerRef(kept, hit))]);
    },

    // Copying comes first because it reads the layers from the document, where deleting removes
    // them.
    cutSelection() {
      copySelection();
      deleteSelection();
    },

    canPaste: () => clipboard !== null,

    pasteLayers() {
      const copies = clipboard;
      if (!copies) return;
      store.edit((document) => insertLayers(document, placeCopies(copies, document)));
      const { metrics } = view.getState();
      if (metrics) bringSelectionIntoView(metrics);
    },

    /** Replaces the open screenshot by the saved picture, whose pixels contain the frame and the layers. */
    flatten(saved: CaptureManifest, pngDimensions: PngSize) {
      // The copies were made for the old screenshot, so they are adapted to the saved picture that
      // replaces it. An empty clipboard stays null.
      clipboard = clipboard && adaptCopiesToSavedPng(clipboard, saved);
      store.restart(flattenCaptureManifest(saved, pngDimensions));
    },

    // The key names the updated layer instead of the selection, so successive updates of one layer
    // share it whatever is selected.
    updateLayer: (update: CaptureLayerUpdate) =>
      store.edit((document) => updateLayers(document, [update]), `${update.kind}:${update.id}`),

    // Has its own name so that a drag and the arrow keys don't share a key.
    dragLayerGroupBy: (by: Point) => moveSelection('groupDrag', by),

    /** Moves the selected layers. With `isResize`, a single layer is resized instead. */
    nudgeSelection(step: Point, isResize: boolean) {
      // With several layers selected, `isResize` has no effect and the group moves. Moving and
      // resizing share a name, so alternating between them on one layer keeps the same key.
      if (isResize && getSelection().length === 1)
        placeSelection('moveSelection', (layer, metrics) => resizeLayer(layer, step, metrics));
      else moveSelection('moveSelection', step);
    },

    alignSelectedLayers: (axis: AlignAxis, position: AlignPosition) =>
      placeSelection(`align:${axis}:${position}`, (layer, metrics) => alignLayer(layer, axis, position, metrics)),

    /** Applies a panel's change to all selected layers of a kind. `partialOf` can make it different for each layer. */
    updateSelectedLayers<Kind extends PatchedLayerKind>(
      kind: Kind,
      partial: LayerPatch<CaptureLayerRecords[Kind]>,
      partialOf: (layer: CaptureLayerRecords[Kind]) => typeof partial = () => partial,
    ) {
      // The key comes from the fields of `partial`, even where `partialOf` returns other values
      // for a layer. Selected layers of other kinds remain unchanged, and the check of the kind is
      // what justifies the cast.
      editSelection(`batch:${kind}:${fieldNamesOf(partial)}`, ({ kind: found, data }) =>
        found === kind
          ? ({ kind, id: data.id, partial: partialOf(data as CaptureLayerRecords[Kind]) } as CaptureLayerUpdate)
          : null,
      );
    },

    updateSelectedAnnotations(edit: AnnotationEdit) {
      editSelection(`batch:annotation:${edit.brush ? fieldNamesOf(edit.brush) : 'color'}`, ({ kind, data }) =>
        kind === 'annotation' ? { kind, id: data.id, edit } : null,
      );
    },

    // `isShown` must be read before the selection is cleared. An open panel is hidden while a
    // layer is selected, so the first call then clears the selection and reveals the panel; read
    // afterwards, it would count as shown and be closed.
    toggleColorPanel() {
      const isShown = view.getState().isColorPanelOpen && getSelection().length === 0;
      clearSelection();
      view.update({ isColorPanelOpen: !isShown });
    },
  };
}
