import type { Point } from '#contracts/base/geometry';
import type { AnnotationBrush } from '#contracts/capture/annotation-document';
import type {
  AnnotationLayer,
  CaptureManifest,
  CaptureTextLayer,
  ShapeOverlay,
} from '#contracts/project/capture-manifest';
import type { BlurOverlay, ImageOverlay } from '#contracts/project/overlays';
import { clamp, isFiniteNumber } from '#render-model/base/numbers';

/** An edit of the document. Returns the same object if there is nothing to change. */
export type CaptureEdit = (document: CaptureManifest) => CaptureManifest;

export interface CaptureLayerRecords {
  image: ImageOverlay;
  blur: BlurOverlay;
  shape: ShapeOverlay;
  text: CaptureTextLayer;
  annotation: AnnotationLayer;
}

export type CaptureLayerKind = keyof CaptureLayerRecords;

export interface CaptureLayerRef {
  kind: CaptureLayerKind;
  id: string;
}

/** A layer with its kind. Layers are immutable, so a reference is as good as a copy. */
export type CaptureLayerSnapshot = {
  [Kind in CaptureLayerKind]: { kind: Kind; data: CaptureLayerRecords[Kind] };
}[CaptureLayerKind];

/** Changed fields of a layer. `undefined` removes a field. */
export type LayerPatch<Layer> = { [Field in keyof Layer]?: Layer[Field] | undefined };

export interface AnnotationEdit {
  translation?: Point;
  color?: string;
  brush?: Partial<AnnotationBrush>;
}

export type PatchedLayerKind = Exclude<CaptureLayerKind, 'annotation'>;

export type CaptureLayerUpdate =
  | {
      [Kind in PatchedLayerKind]: { kind: Kind; id: string; partial: LayerPatch<CaptureLayerRecords[Kind]> };
    }[PatchedLayerKind]
  | { kind: 'annotation'; id: string; edit: AnnotationEdit };

export const LAYER_KINDS = {
  image: { list: 'imageOverlays', idPrefix: 'img' },
  blur: { list: 'blurOverlays', idPrefix: 'blur' },
  shape: { list: 'shapeOverlays', idPrefix: 'shape' },
  text: { list: 'textOverlays', idPrefix: 'text' },
  annotation: { list: 'annotations', idPrefix: 'ann' },
} as const satisfies Record<CaptureLayerKind, { list: keyof CaptureManifest; idPrefix: string }>;

let lastCreatedAt = 0;

/** Creates an id with the time of creation, which determines the stacking order. No two layers get the same time. */
export function createLayerId(prefix: string): string {
  const randomPart = Math.floor(Math.random() * 36 ** 6).toString(36);
  lastCreatedAt = Math.max(Date.now(), lastCreatedAt + 1);
  return `${prefix}-${lastCreatedAt.toString(36)}-${randomPart.padStart(6, '0')}`;
}

/** Returns the time of creation from an id, in milliseconds since 1970, or 0 if the id has none. */
export const readCreationTime = ({ id }: { id: string }): number =>
  Number.parseInt(/^[a-z]+-([0-9a-z]+)-[0-9a-z]{6}$/.exec(id)?.[1] ?? '0', 36);

export const sameLayerRef = (a: CaptureLayerRef, b: CaptureLayerRef): boolean => a.kind === b.kind && a.id === b.id;

export const containsLayerRef = (refs: readonly CaptureLayerRef[], ref: CaptureLayerRef): boolean =>
  refs.some((other) => sameLayerRef(other, ref));

export const refOf = ({ kind, data }: CaptureLayerSnapshot): CaptureLayerRef => ({ kind, id: data.id });

export const layersOfKind = <Kind extends CaptureLayerKind>(document: CaptureManifest, kind: Kind) =>
  document[LAYER_KINDS[kind].list] as readonly CaptureLayerRecords[Kind][];

const layerKinds = Object.keys(LAYER_KINDS) as CaptureLayerKind[];

/** Returns the document with other layers. `listOf` returns the new list for each kind. */
export const replaceLayers = (
  document: CaptureManifest,
  listOf: (kind: CaptureLayerKind) => readonly CaptureLayerRecords[CaptureLayerKind][],
): CaptureManifest => ({
  ...document,
  ...Object.fromEntries(layerKinds.map((kind) => [LAYER_KINDS[kind].list, listOf(kind)])),
});

/** Returns all layers: images, blurs, shapes, texts and freehand drawings, each in the document's order. */
export const listLayers = (document: CaptureManifest): CaptureLayerSnapshot[] =>
  layerKinds.flatMap((kind) => layersOfKind(document, kind).map((data) => ({ kind, data }) as CaptureLayerSnapshot));

/** Returns the referenced layers that still exist, in the order of the references. */
export const findLayers = (document: CaptureManifest, refs: readonly CaptureLayerRef[]): CaptureLayerSnapshot[] =>
  refs.flatMap(({ kind, id }) => {
    const data = layersOfKind(document, kind).find((layer) => layer.id === id);
    return data ? [{ kind, data } as CaptureLayerSnapshot] : [];
  });

/** Returns the layer that a panel shows: the first selected one, if all are of the same kind and shape. */
export function findUniformLayer(
  document: CaptureManifest,
  refs: readonly CaptureLayerRef[],
): CaptureLayerSnapshot | null {
  const layers = findLayers(document, refs);
  const kinds = new Set(layers.map((layer) => (layer.kind === 'shape' ? layer.data.kind : layer.kind)));
  return kinds.size === 1 ? layers[0]! : null;
}

export function nextMarkerNumber(shapes: readonly ShapeOverlay[]): number {
  const numbers = shapes
    .filter(({ kind }) => kind === 'numbered')
    .map(({ number }) => (isFiniteNumber(number) ? Math.max(1, Math.floor(number)) : 1));
  return Math.max(0, ...numbers) + 1;
}

/** Returns a valid render scale: canvas pixels for each page pixel at the time when the layer was made. */
export const normalizeRenderScale = (renderScale: number | undefined): number =>
  isFiniteNumber(renderScale) ? clamp(renderScale, 0.01, 64) : 1;

export const pointsOfAnnotation = ({ data }: AnnotationLayer): Point[] => data.strokes.flatMap(({ points }) => points);
