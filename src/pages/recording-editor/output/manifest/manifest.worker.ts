import { stringifyInPieces } from '#contracts/base/json-pieces';
import type { CursorPoint } from '#contracts/capture/cursor-data';
import type { CollectedExportAssets } from '../start/collect-export-assets';
import { buildNativeExportManifest } from './native-export-manifest';

/** The cursor's samples in several messages, then the rest of the scene, and null for each further piece. */
export type ManifestRequest = readonly CursorPoint[] | CollectedExportAssets | null;

const samples: CursorPoint[][] = [];
let pieces: Iterator<string> | undefined;

function withSamples({ scene, assetManifest }: CollectedExportAssets): CollectedExportAssets {
  const cursorData = scene.cursorData && { ...scene.cursorData, positions: samples.flat() };
  return { scene: { ...scene, cursorData }, assetManifest };
}

/** Answers with the next piece of the manifest's text, and with null after the last. */
addEventListener('message', ({ data }: MessageEvent<ManifestRequest>) => {
  if (Array.isArray(data)) return void samples.push(data);
  if (data) pieces = stringifyInPieces(buildNativeExportManifest(withSamples(data as CollectedExportAssets)));
  postMessage(pieces?.next().value ?? null);
});
