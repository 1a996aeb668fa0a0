/** Turns the media of an export into files that another window or process can open. */
import { findNameStart } from '#contracts/base/find-name-start';
import type { ExportAssetEntry } from '#contracts/export/export-job';
import { throwIfAborted } from '#export-engine/abort';
import { readBlobFromSource } from '#export-engine/sources/fetch-source';
import { persistTempAsset } from '#page-services/media/disk-files';
import { assetSourceToPath, isAbsoluteFilesystemPath } from '#page-services/media/local-asset-url';
import { mimeToExt } from '#page-services/media/mime-to-ext';
import { hasPageBridge } from '#page-services/page-bridge';
import { toAssetFileName } from './asset-file-name';
import { ensureHelperMediaAsset, isHelperMediaKind } from './helper-media';

interface ExportAssetRequest {
  id: string;
  kind: string;
  source: string;
  suggestedBaseName: string;
  /** Used if neither the media type nor the URL contains the extension. */
  fallbackExtension: string;
}

interface RegistryOptions {
  /** True if the native helper runs the export, which needs camera clips and voiceovers in special formats. */
  normalizeForNativeHelperMedia?: boolean;
}

type PersistedAsset = Pick<ExportAssetEntry, 'durableSource' | 'filename' | 'isTemporary'>;
type ProgressCallback = (fraction: number) => void;

const existsOnlyInPage = (source: string) => /^(blob:|data:|\/)/.test(source);

const asStored = (source: string): PersistedAsset => ({
  durableSource: source,
  filename: source.slice(findNameStart(source)),
  isTemporary: false,
});

function findExtension(source: string, blob: Blob): string | undefined {
  const mediaType = blob.type || /^data:([^;,]+)/.exec(source)?.[1];
  if (mediaType) return mimeToExt(mediaType);
  if (source.startsWith('data:')) return undefined;
  return /\.([A-Za-z0-9]+)$/.exec(source.split(/[?#]/)[0]!)?.[1]?.toLowerCase();
}

async function persistExportAsset(
  options: RegistryOptions,
  { kind, source, suggestedBaseName, fallbackExtension }: ExportAssetRequest,
  signal: AbortSignal | undefined,
  onProgress: ProgressCallback | undefined,
): Promise<PersistedAsset> {
  throwIfAborted(signal);
  if (options.normalizeForNativeHelperMedia && hasPageBridge() && isHelperMediaKind(kind)) {
    const media = await ensureHelperMediaAsset({ kind, source, suggestedBaseName, signal, onProgress });
    return { ...media, isTemporary: false };
  }
  const path = assetSourceToPath(source);
  if (isAbsoluteFilesystemPath(path)) return asStored(path);
  if (!existsOnlyInPage(source)) return asStored(source);

  const blob = await readBlobFromSource(source, signal);
  const filename = toAssetFileName(suggestedBaseName, findExtension(source, blob) ?? fallbackExtension);
  const bytes = await blob.arrayBuffer();
  throwIfAborted(signal);
  return { durableSource: await persistTempAsset(filename, bytes), filename, isTemporary: true };
}

/** Collects the assets of one export. The caller has to delete the temporary ones. */
export function createExportAssetRegistry(options: RegistryOptions = {}) {
  /** Assets by source, including unfinished ones. Two overlays may request the same image at the same time. */
  const assetBySource = new Map<string, Promise<PersistedAsset>>();
  const entries: ExportAssetEntry[] = [];
  return {
    /** Returns the path or URL under which the export can read the source. */
    async persistAsset(request: ExportAssetRequest, signal?: AbortSignal, onProgress?: ProgressCallback) {
      const { id, kind, source } = request;
      const known = assetBySource.get(source);
      const persisting = known ?? persistExportAsset(options, request, signal, onProgress);
      assetBySource.set(source, persisting);
      const asset = await persisting;
      if (known) onProgress?.(1);
      entries.push({ id, kind, originalSource: source, ...asset });
      return asset.durableSource;
    },
    listEntries: (): ExportAssetEntry[] => entries.map((entry) => ({ ...entry })),
  };
}
