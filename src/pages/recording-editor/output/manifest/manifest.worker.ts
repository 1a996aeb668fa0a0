import { stringifyInPieces } from '#contracts/base/json-pieces';
import type { CursorPoint } from '#contracts/capture/cursor-data';
import type { CollectedExportAssets } from '../start/collect-export-assets';
import { buildNativeExportManifest } from './native-export-manifest';

/** First the cursor samples in several messages, then the rest of the scene. Null requests the next piece. */
export type ManifestRequest = readonly CursorPoint[] | CollectedExportAssets | null;

const samples: CursorPoint[][] = [];
let pieces: Iterator<string> | undefined;

function withSamples({ scene, assetManifest }: CollectedExportAssets): CollectedExportAssets {
  const cursorData = scene.cursorData && { ...scene.cursorData, positions: samples.flat() };
  return { scene: { ...scene, cursorData }, assetManifest };
}

/** Replies with the next piece of the manifest, and with null after the last one. */
addEventListener('message', ({ data }: MessageEvent<ManifestRequest>) => {
  if (Array.isArray(data)) return void samples.push(data);
  if (data) pieces = stringifyInPieces(buildNativeExportManifest(withSamples(data as CollectedExportAssets)));
  postMessage(pieces?.next().value ?? null);
});
