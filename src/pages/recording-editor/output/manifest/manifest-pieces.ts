import { abortable, throwIfAborted } from '#export-engine/abort';
import { yieldToMacroTask } from '#export-engine/waiting';
import type { CollectedExportAssets } from '../start/collect-export-assets';
import { adaptSceneToHelper } from './adapt-scene';
import type { ManifestRequest } from './manifest.worker';

/** Number of cursor samples in one message. The page is blocked while a message is copied. */
const SAMPLES_AT_ONCE = 20_000;

/**
 * Yields the manifest for the native helper as text, in pieces. A worker creates the text, because that takes seconds
 * for a long recording and would block the page.
 */
export async function* buildManifestPieces(
  { scene, assetManifest }: CollectedExportAssets,
  signal: AbortSignal | undefined,
): AsyncGenerator<string> {
  const worker = new Worker(new URL('./manifest.worker.ts', import.meta.url), { type: 'module' });
  const failure = new Promise<never>((_, reject) => {
    worker.onerror = ({ message }) => reject(new Error(message || "The export's instructions can't be written."));
  });
  // Prevents the browser from reporting a failure as unhandled if the worker fails before `ask` awaits the result.
  failure.catch(() => {});
  const send = (request: ManifestRequest) => worker.postMessage(request);
  const ask = (request: ManifestRequest) => {
    const answer = new Promise<string | null>((resolve) => {
      worker.onmessage = ({ data }: MessageEvent<string | null>) => resolve(data);
    });
    send(request);
    return abortable(Promise.race([answer, failure]), signal);
  };
  try {
    const { cursorData } = scene;
    const positions = cursorData?.positions ?? [];
    for (let start = 0; start < positions.length; start += SAMPLES_AT_ONCE) {
      send(positions.slice(start, start + SAMPLES_AT_ONCE));
      await yieldToMacroTask();
      throwIfAborted(signal);
    }
    const others = { ...adaptSceneToHelper(scene), cursorData: cursorData && { ...cursorData, positions: [] } };
    let piece = await ask({ scene: others, assetManifest });
    while (piece !== null) {
      yield piece;
      piece = await ask(null);
    }
  } finally {
    worker.terminate();
  }
}
