/*
 * Takes an export from the user's choice of a file to a job in the main process.
 * `startVideoExport` first checks the clips, then picks an engine by the scene, the helper's
 * capabilities and the size of the sources, and finally lets `prepareExport` write the files and
 * submit the request. An abort rejects the start, even if the job already exists by then.
 */
import type { ExportScene, ExportSettings } from '#contracts/export/export-scene';
import { buildHiddenTempOutputPath } from '#contracts/export/hidden-temp-output-path';
import { throwIfAborted } from '#export-engine/abort';
import { areSourcesTooLarge } from '#export-engine/sources/fetch-source';
import { toLocalAssetUrl } from '#page-services/media/local-asset-url';
import { getPageBridge, offeredBridge } from '#page-services/page-bridge';
import { assertClipsReadable } from './assert-clips-readable';
import { chooseEngine, prefersRenderer } from './choose-engine';
import { buildExportScene, type ExportInput } from './export-scene';
import { type PreparationOptions, prepareExport } from './prepare-export';

/** Asks the user where to save the file. Returns null if the user cancels. */
export async function resolveExportOutputPath(format: ExportSettings['format']): Promise<string | null> {
  // Without a save dialog, the default path is used and the user isn't asked.
  const { chooseExportOutputPath, getDefaultExportPath } = offeredBridge();
  return (await (chooseExportOutputPath ?? getDefaultExportPath)?.(format)) || null;
}

/**
 * A failed measurement counts as not too large, so it never stops an export by itself.
 */
const isTooLargeForRenderer = (
  { videoSources, cameraSegments, voiceoverSegments }: ExportScene,
  signal: AbortSignal | undefined,
): Promise<boolean> =>
  areSourcesTooLarge(
    [
      ...videoSources,
      ...cameraSegments.map(({ videoUrl }) => videoUrl),
      ...voiceoverSegments.map(({ audioUrl }) => audioUrl),
    ].map((source) => toLocalAssetUrl(source)),
    signal,
  ).catch(() => false);

/** Starts an export in the main process, and returns the id of the job. */
export async function startVideoExport(
  input: ExportInput,
  options: PreparationOptions & { outputPath: string },
): Promise<string> {
  const { signal, outputPath } = options;
  const bridge = getPageBridge();
  await assertClipsReadable(input, signal);
  const scene = buildExportScene(input);
  // A failed query becomes null, which `chooseEngine` treats as a helper that isn't available.
  const capabilities = await bridge.exportGetCapabilities().catch(() => null);
  // Measures the sources only if the renderer is preferred, since the size matters to no other
  // choice.
  const isTooLarge = prefersRenderer(scene) && (await isTooLargeForRenderer(scene, signal));
  throwIfAborted(signal);
  const choice = chooseEngine(scene, capabilities, isTooLarge);
  const outputTarget = {
    kind: 'file',
    tempPath: buildHiddenTempOutputPath(outputPath),
    finalPath: outputPath,
  } as const;
  const { jobId } = await prepareExport(scene, choice.engine === 'native-helper', options, (request) =>
    bridge.exportStart({ ...choice, ...request, outputTarget }),
  );
  // The abort may come while `exportStart` is running. The job then exists and must be cancelled
  // here, and a failure of that must not hide the abort error.
  if (signal?.aborted) await bridge.exportCancel(jobId).catch(() => {});
  throwIfAborted(signal);
  return jobId;
}
