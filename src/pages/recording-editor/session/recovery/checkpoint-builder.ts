import { stringifyInPieces } from '#contracts/base/json-pieces';
import { yieldToMacroTask } from '#export-engine/waiting';
import { assetSourceToPath } from '#page-services/media/local-asset-url';
import { getPageBridge } from '#page-services/page-bridge';
import { persistRecoveryImageSidecars, type RecoverySidecarCache } from '#shared/recovery/recovery-image-sidecars.ts';
import { HISTORY_PIECES, pickPieces } from '../../document/document-pieces';
import type { ById, RecordingProjectState } from '../../document/recording-project';
import { listMediaReferences, mapMediaUrls } from '../media/media-urls';
import { listOriginals } from '../media/original-files';
import { CHECKPOINT_SCHEMA_VERSION, MEDIA_PIECES, type RecordingRecoveryCheckpoint } from './checkpoint';

/** Number of characters to compress at a time. Compressing an hour's cursor track at once would block the page. */
const CHARACTERS_AT_ONCE = 200_000;

async function encodeJson(value: object, isCompressed: boolean): Promise<ArrayBuffer> {
  const { readable, writable } = isCompressed ? new CompressionStream('gzip') : new TransformStream();
  const encoded = new Response(readable).arrayBuffer();
  const writer = writable.getWriter();
  for (const piece of stringifyInPieces(value, CHARACTERS_AT_ONCE)) {
    await writer.write(new TextEncoder().encode(piece));
    await yieldToMacroTask();
  }
  await writer.close();
  return encoded;
}

/**
 * Maps the given files to the files that they were copied from. Leaves out all other files, because the recovery
 * session would store every image that the checkpoint names.
 */
function pickOriginals(originalPaths: ReadonlyMap<string, string>, filePaths: readonly string[]): ById<string> {
  const picked = new Map<string, string>();
  for (const shownPath of filePaths) {
    const chain = [shownPath, ...listOriginals(originalPaths, shownPath)];
    for (const [index, originalPath] of chain.slice(1).entries()) picked.set(chain[index]!, originalPath);
  }
  return Object.fromEntries(picked);
}

export type CheckpointBuilder = ReturnType<typeof createCheckpointBuilder>;

/** Creates the checkpoints of one recovery session. Each image, cursor track and transcript is written only once. */
export function createCheckpointBuilder(sessionId: string) {
  const imageSidecars: RecoverySidecarCache = new Map();
  /**
   * Sidecar files (separate files for large parts) of the last checkpoint. The recovery session deletes those of
   * earlier checkpoints.
   */
  const jsonSidecars = new Map<object, string>();

  async function storeJson(value: object | null, extension: 'json' | 'gz'): Promise<string | undefined> {
    if (!value) return undefined;
    if (!jsonSidecars.has(value)) {
      const data = await encodeJson(value, extension === 'gz');
      const { filePath } = await getPageBridge().writeEditorRecoverySidecar({ sessionId, data, extension });
      if (filePath === null) return undefined;
      jsonSidecars.set(value, filePath);
    }
    return jsonSidecars.get(value);
  }

  return {
    /**
     * Returns the recovery session's file for an image, or null. Also forgets the image's URL, which the page is about
     * to release.
     */
    async takeImageFile(url: string): Promise<string | null> {
      const sidecarUrl = await imageSidecars.get(url)?.catch(() => null);
      imageSidecars.delete(url);
      return sidecarUrl ? assetSourceToPath(sidecarUrl) : null;
    },

    /** Creates a checkpoint. All videos and voiceovers of the document must already have file paths. */
    async build(
      document: RecordingProjectState,
      originalPaths: ReadonlyMap<string, string>,
    ): Promise<RecordingRecoveryCheckpoint> {
      const { cursorData, annotationData, showSubtitles, activeSubtitlePreset, ...snapshot } = pickPieces(
        document,
        HISTORY_PIECES,
      );
      const named: unknown[] = [document.transcriptData, cursorData, annotationData];
      for (const value of jsonSidecars.keys()) if (!named.includes(value)) jsonSidecars.delete(value);
      const references = listMediaReferences(snapshot);
      const pathsById = (kind: 'camera' | 'voiceover') =>
        Object.fromEntries(
          references
            .filter((reference) => reference.kind === kind)
            .map(({ ownerId, url }) => [ownerId, document[`${kind}PathByUrl`][url]!]),
        );
      const [cameraSourcePathsById, voiceoverSourcePathsById] = [pathsById('camera'), pathsById('voiceover')];
      const imagePaths = references.flatMap(({ url }) =>
        url.startsWith('lumarek-file:') ? [assetSourceToPath(url)] : [],
      );
      const mediaPaths = [
        ...new Set([
          ...document.videoSourcePaths,
          ...Object.values(cameraSourcePathsById),
          ...Object.values(voiceoverSourcePathsById),
        ]),
      ];
      const withoutClipUrls = mapMediaUrls(snapshot, ({ kind, url }) => (kind === 'image' ? url : ''));
      return {
        schemaVersion: CHECKPOINT_SCHEMA_VERSION,
        kind: 'recording',
        state: await persistRecoveryImageSidecars(withoutClipUrls, sessionId, imageSidecars),
        ...pickPieces(document, ['projectName', 'projectId']),
        showSubtitles,
        activeSubtitlePreset,
        transcriptData: null,
        transcriptSidecarPath: await storeJson(document.transcriptData, 'json'),
        voiceoverSourcePathsById,
        cameraSourcePathsById,
        media: {
          ...pickPieces(document, MEDIA_PIECES),
          cursorSidecarPath: await storeJson(cursorData, 'gz'),
          annotationSidecarPath: await storeJson(annotationData, 'gz'),
          originalPaths: pickOriginals(originalPaths, [...mediaPaths, ...imagePaths]),
        },
        mediaPaths,
      };
    },
  };
}
