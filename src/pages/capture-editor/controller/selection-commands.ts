import type { Point, Rectangle } from '#contracts/base/geometry';
import type { CaptureManifest, PngSize } from '#contracts/project/capture-manifest';
import { FULL_CROP_REGION } from '#render-model/frame/canvas-crop';
import { rectsTouch } from '#shared/boxes/unit-geometry.ts';
import type { AlignAxis, AlignPosition } from '#ui-kit/buttons/capture-align-buttons.tsx';
import { flattenCaptureManifest } from '../document/flatten';
import { type CopiedLayers, copyLayers, keepCopiesAfterSave, listShownLayers, placeCopies } from '../document/framing';
import { deleteLayers, insertLayers, updateLayers } from '../document/layer-edits';
import {
  alignLayer,
  isStill,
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

/** Edits of the same name join one undo step only while the same layers are selected. */
const selectionGroup = (name: string, selection: readonly CaptureLayerRef[]): string =>
  `${name}:${selection.map(({ kind, id }) => `${kind}:${id}`).join('|')}`;

const fieldNamesOf = (record: object) => Object.keys(record).sort().join(',');

/** Choosing layers, and everything that is done to all the chosen ones at once. */
export function createSelectionCommands({ store, view }: EditorContext) {
  let clipboard: CopiedLayers | null = null;

  const getSelection = () => store.getState().selectedLayers;
  const getSelectedLayers = () => findLayers(store.getDocument(), getSelection());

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

  function moveSelection(name: string, by: Point): void {
    const { metrics } = view.getState();
    const allowed = metrics && limitGroupMove(getSelectedLayers(), by, metrics);
    if (allowed && !isStill(allowed)) placeSelection(name, (layer) => moveLayer(layer, allowed, metrics));
  }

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

  /** To the editor's own clipboard, which the system's knows nothing of. */
  function copySelection(): void {
    clipboard = copyLayers(store.getDocument(), getSelection());
  }

  function findLayersIn(area: Rectangle): CaptureLayerRef[] {
    const { metrics } = view.getState();
    const isHit = (layer: CaptureLayerSnapshot) => {
      const box = metrics && resolveLayerBox(layer, metrics);
      return box !== null && rectsTouch(box, area);
    };
    return listShownLayers(store.getDocument()).filter(isHit).map(refOf);
  }

  /** A paste of which nothing shows, since its place was cropped away, would seem to have failed. */
  function bringSelectionIntoView(metrics: CaptureCanvasMetrics): void {
    const room = store.getDocument().canvasCropRegion ?? FULL_CROP_REGION;
    const shown = findLayersIn(room);
    if (getSelection().some((ref) => containsLayerRef(shown, ref))) return;
    const updates = moveIntoView(getSelectedLayers(), room, metrics);
    store.edit((document) => updateLayers(document, updates), null);
  }

  return {
    selectLayerInList,
    copySelection,
    deleteSelection,
    clearSelection,

    /** A plain press on a layer that is selected keeps the others selected too, so that all can be dragged. */
    selectLayerOnCanvas(layer: CaptureLayerRef, isAdditive: boolean) {
      if (isAdditive || !containsLayerRef(getSelection(), layer)) selectLayerInList(layer, isAdditive);
      else view.update({ isColorPanelOpen: false, editingTextLayerId: null });
    },

    selectInMarquee(marquee: Rectangle, isAdditive: boolean) {
      const kept = isAdditive ? getSelection() : [];
      const hits = findLayersIn(marquee);
      view.update({ isColorPanelOpen: false });
      store.selectLayers([...kept, ...hits.filter((hit) => !containsLayerRef(kept, hit))]);
    },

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

    /** The PNG now shows the frame and the layers of a document, which must not be drawn over it again. */
    flatten(saved: CaptureManifest, pngDimensions: PngSize) {
      clipboard = clipboard && keepCopiesAfterSave(clipboard, saved);
      store.restart(flattenCaptureManifest(saved, pngDimensions));
    },

    updateLayer: (update: CaptureLayerUpdate) =>
      store.edit((document) => updateLayers(document, [update]), `${update.kind}:${update.id}`),

    dragLayerGroupBy: (by: Point) => moveSelection('groupDrag', by),

    /** Only a single layer is resized; several move whatever is asked. */
    nudgeSelection(step: Point, isResize: boolean) {
      if (isResize && getSelection().length === 1)
        placeSelection('moveSelection', (layer, metrics) => resizeLayer(layer, step, metrics));
      else moveSelection('moveSelection', step);
    },

    alignSelectedLayers: (axis: AlignAxis, position: AlignPosition) =>
      placeSelection(`align:${axis}:${position}`, (layer, metrics) => alignLayer(layer, axis, position, metrics)),

    /** A panel's change, for every selected layer of its kind. `partialOf` gives each its own. */
    updateSelectedLayers<Kind extends PatchedLayerKind>(
      kind: Kind,
      partial: LayerPatch<CaptureLayerRecords[Kind]>,
      partialOf: (layer: CaptureLayerRecords[Kind]) => typeof partial = () => partial,
    ) {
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

    toggleColorPanel() {
      const isShown = view.getState().isColorPanelOpen && getSelection().length === 0;
      clearSelection();
      view.update({ isColorPanelOpen: !isShown });
    },
  };
}
