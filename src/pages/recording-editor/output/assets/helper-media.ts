/**
 * Converts camera clips and voiceovers to the formats of the native export helper. The files belong to the page, not to
 * one export, so that each is converted only once.
 */
import type { ExportAssetEntry } from '#contracts/export/export-job';
import { abortable, throwIfAborted } from '#export-engine/abort';
import { HELPER_MEDIA_EXTENSIONS, type HelperMediaKind } from '#export-engine/encode/helper-media-kinds';
import { readBlobFromSource } from '#export-engine/sources/fetch-source';
import { persistTempAsset } from '#page-services/media/disk-files';
import { toLocalAssetUrl } from '#page-services/media/local-asset-url';
import { offeredBridge } from '#page-services/page-bridge';
import { toAssetFileName } from './asset-file-name';

type HelperMedia = Pick<ExportAssetEntry, 'durableSource' | 'filename'>;

interface HelperMediaRequest {
  kind: HelperMediaKind;
  source: string;
  suggestedBaseName: string;
  signal?: AbortSignal | undefined;
  onProgress?: ((fraction: number) => void) | undefined;
}

interface Conversion {
  media: Promise<HelperMedia>;
  /** Path of the converted file. Null until the file is being written. */
  file: Promise<string> | null;
  /** Abort signal of the caller that started this conversion. */
  signal: AbortSignal | undefined;
}

/** Finished and running conversions, by kind and source. */
const conversions = new Map<string, Conversion>();

export const isHelperMediaKind = (kind: string): kind is HelperMediaKind =>
  Object.hasOwn(HELPER_MEDIA_EXTENSIONS, kind);

async function normalizeHelperMedia(
  { kind, source, suggestedBaseName, signal, onProgress }: HelperMediaRequest,
  onWriting: (file: Promise<string>) => void,
): Promise<HelperMedia> {
  const media = await readBlobFromSource(toLocalAssetUrl(source), signal);
  // Loads the library for media containers only when needed. It is as large as the rest of the page, and would delay
  // the page's first frame.
  const { convertHelperMedia } = await import('#export-engine/encode/convert-media');
  const bytes = await convertHelperMedia(kind, media, signal, onProgress);
  const filename = toAssetFileName(suggestedBaseName, HELPER_MEDIA_EXTENSIONS[kind]);
  const file = persistTempAsset(filename, bytes);
  onWriting(file);
  return { durableSource: await file, filename };
}

function startOrJoinConversion(request: HelperMediaRequest): Conversion {
  const key = `${request.kind}:${request.source}`;
  const known = conversions.get(key);
  if (known) return known;
  const media = normalizeHelperMedia(request, (file) => {
    conversion.file = file;
  });
  const conversion: Conversion = { media, file: null, signal: request.signal };
  conversions.set(key, conversion);
  conversion.media.catch(() => {
    if (conversions.get(key) === conversion) conversions.delete(key);
  });
  return conversion;
}

export async function ensureHelperMediaAsset(request: HelperMediaRequest): Promise<HelperMedia> {
  while (true) {
    throwIfAborted(request.signal);
    const conversion = startOrJoinConversion(request);
    try {
      const media = await abortable(conversion.media, request.signal);
      request.onProgress?.(1);
      return media;
    } catch (error) {
      // Tries again if another caller had started this conversion and has cancelled it.
      if (!conversion.signal?.aborted || request.signal?.aborted) throw error;
    }
  }
}

/** Converts media before an export needs it. Ignores errors, because the export tries again and reports them. */
export function warmHelperMediaAsset(kind: HelperMediaKind, source: string, suggestedBaseName: string): void {
  startOrJoinConversion({ kind, source, suggestedBaseName });
}

/** Deletes all converted files. Running conversions are deleted once they have finished. */
export async function clearHelperMediaCache(): Promise<void> {
  const deletions = [...conversions.values()].map(async (conversion) => {
    const { durableSource } = await conversion.media;
    await offeredBridge().deleteFilePath?.(durableSource);
  });
  conversions.clear();
  await Promise.allSettled(deletions);
}

/** Deletes all converted files when the page closes. Running conversions end with the page. */
export async function deleteHelperMediaFiles(): Promise<void> {
  const files = [...conversions.values()].map(({ file }) => file);
  conversions.clear();
  await Promise.allSettled(files.map(async (file) => file && offeredBridge().deleteFilePath?.(await file)));
}
