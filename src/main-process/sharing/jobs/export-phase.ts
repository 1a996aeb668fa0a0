import { createHash } from 'node:crypto';
import { createReadStream } from 'node:fs';
import { mkdir } from 'node:fs/promises';
import { messageOf } from '#contracts/base/message-of';
import type { ExportJobSnapshot, ExportStartRequest } from '#contracts/export/export-job';
import type { StartShareJobRequest } from '#contracts/sharing/share-job';
import { ShareApiError } from '../service/share-api-error';
import type { ShareExportPaths } from './share-export-paths';
import type { ShareJobRun } from './share-job-run';

const HASH_CHUNK_BYTES = 1024 * 1024;

function toExportRequest(request: StartShareJobRequest, { tempPath, finalPath }: ShareExportPaths): ExportStartRequest {
  const { manifestPath, qualityPlan, assetManifest, output, croppedSize } = request;
  return {
    engine: 'native-helper',
    engineSelectionReason: 'share_standard_export',
    manifestPath,
    manifestVersion: 1,
    qualityPlan,
    assetManifest,
    outputTarget: { kind: 'file', tempPath, finalPath },
    // Passes no scene to the export, because the native helper reads it from the manifest.
    scene: { architectureVersion: 'native-helper-v1' } as ExportStartRequest['scene'],
    croppedSize,
    durationMs: output.durationMs,
  };
}

async function authorize(run: ShareJobRun): Promise<void> {
  const { idempotencyKey, sourceProjectId, title, expiryDays, commentsMode } = run.job;
  const { visibility, allowedEmails, exportFingerprint, targetShareId } = run.job;
  const link = { sourceProjectId, visibility, allowedEmails, targetShareId };
  const draft = { ...link, idempotencyKey, title, expiryDays, commentsMode, exportFingerprint };
  const { authorizationId, expiresAt } = await run.withAccessToken((token) =>
    run.dependencies.apiClient.authorizeShare(draft, token),
  );
  if (run.signal.aborted) run.releaseAuthorization(authorizationId);
  run.advance({ authorizationId, authorizationExpiresAt: expiresAt });
  if (Date.parse(expiresAt) <= Date.now()) throw new Error('Share authorization expired.');
}

/** Runs the export of a share. Resolves with its last state, whether it succeeds or fails. */
function runExport(run: ShareJobRun, request: StartShareJobRequest, paths: ShareExportPaths) {
  return new Promise<ExportJobSnapshot>((resolve) => {
    const { jobId } = run.dependencies.exports.startJob(toExportRequest(request, paths), (update) => {
      if (update.status !== 'running') return resolve(update);
      // Keeps the last progress if an update contains none.
      const { progress = run.job.exportProgress } = update;
      run.persistProgress({ exportProgress: progress });
    });
    run.advance({
      stage: 'exporting',
      exportManagerJobId: jobId,
      localVideoPath: paths.finalPath,
      localThumbnailPath: paths.thumbnailPath,
      outputMetadata: { ...request.output, sizeBytes: 0, checksumSha256: '', mimeType: 'video/mp4' },
    });
  });
}

async function measureFile(filePath: string, signal: AbortSignal) {
  const hash = createHash('sha256');
  let sizeBytes = 0;
  try {
    for await (const chunk of createReadStream(filePath, { highWaterMark: HASH_CHUNK_BYTES, signal })) {
      hash.update(chunk);
      sizeBytes += chunk.length;
    }
  } catch (error) {
    throw new Error(`Could not read the exported file: ${messageOf(error)}`, { cause: error });
  }
  return { sizeBytes, checksumSha256: hash.digest('hex') };
}

/** Prepares the export. After a failure, all files of the request are deleted. */
async function prepareExport(run: ShareJobRun, request: StartShareJobRequest, paths: ShareExportPaths): Promise<void> {
  try {
    await authorize(run);
    await mkdir(paths.jobDir, { recursive: true });
    run.signal.throwIfAborted();
  } catch (error) {
    await run.dependencies.exports.discardRequest(toExportRequest(request, paths));
    throw new ShareApiError('SHARE_PUBLISHING_NOT_AVAILABLE', messageOf(error), 403);
  }
}

/** Gets the permission to publish, exports the video, measures it and creates its thumbnail. */
export async function authorizeAndExport(run: ShareJobRun, request: StartShareJobRequest): Promise<void> {
  const { exports, extractThumbnail, resolveExportPaths } = run.dependencies;
  const paths = resolveExportPaths(run.job.jobId);
  // Protects the media files until the share service has answered, since the editor may close.
  const releaseMedia = exports.holdMedia(request.assetManifest);
  const { status, errorMessage, message } = await prepareExport(run, request, paths)
    .then(() => runExport(run, request, paths))
    .catch((error) => {
      releaseMedia(false, run.signal.aborted);
      throw error;
    });
  // Protects the recording until the link is live, because nothing else is left if publishing fails after the editor
  // has closed.
  releaseMedia(status === 'completed' && run.isPublished, status === 'cancelled');
  if (status === 'cancelled') run.stop();
  if (status !== 'completed') {
    run.releaseAuthorization();
    throw new Error(errorMessage || message || 'Export failed.');
  }

  const measurements = await measureFile(paths.finalPath, run.signal);
  const thumbnail = await extractThumbnail(paths.finalPath, paths.thumbnailPath);
  if (!thumbnail.succeeded) run.warn('thumbnail extraction failed:', thumbnail.errorMessage);
  run.advance({ stage: 'preparing', outputMetadata: { ...request.output, ...measurements, mimeType: 'video/mp4' } });
}
