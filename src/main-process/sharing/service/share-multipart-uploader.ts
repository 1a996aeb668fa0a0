/*
 * Uploads a file to storage in parts and collects the ETags that are needed to complete the
 * upload. Missing parts are handled in batches: the share service signs URLs for a batch, then a
 * few workers read parts from the file and send them. The workers share one queue, while each has
 * its own buffer, which is reused from part to part. `etags` and `uploadedBytes` hold the progress
 * of the whole run, including parts finished earlier.
 */
import { randomUUID } from 'node:crypto';
import { type FileHandle, open } from 'node:fs/promises';
import { type CompletedUploadPart, MAX_PART_URLS_PER_REQUEST } from '#contracts/sharing/share-service';
import { isSuccess, putToStorage, type StorageUpload } from './put-to-storage';
import { repeatAttempt, repeatCall } from './repeat-call';
import type { ShareApiClient } from './share-api-client';
import { ShareApiError } from './share-api-error';

const MAX_CONCURRENT_PART_UPLOADS = 3;
/**
 * Attempts that fail while the share service is away don't count, because `repeatAttempt` then
 * waits and tries again.
 */
const MAX_PART_UPLOAD_ATTEMPTS = 5;
const FILE_TOO_SHORT = 'The exported file is shorter than the upload expects.';

interface MultipartUploadPlan {
  uploadSessionId: string;
  capabilityToken: string;
  localFilePath: string;
  fileSizeBytes: number;
  partSizeBytes: number;
  totalParts: number;
  /** Parts that were already uploaded. */
  completedParts: readonly CompletedUploadPart[];
}

interface UploadDependencies extends StorageUpload {
  apiClient: Pick<ShareApiClient, 'requestPartUrls' | 'getCapabilities'>;
  onProgress(progress: { uploadedBytes: number; totalBytes: number }): void;
}

/**
 * Part numbers start at 1 and the last part may be shorter. With 25 bytes in parts of 10, part 3
 * starts at 20 and has 5 bytes.
 */
function partByteRange({ partSizeBytes, fileSizeBytes }: MultipartUploadPlan, partNumber: number) {
  const start = (partNumber - 1) * partSizeBytes;
  return { start, length: Math.min(partSizeBytes, fileSizeBytes - start) };
}

/**
 * Fills the whole buffer, since a single read may return fewer bytes than requested. The explicit
 * position lets several parts be read through the same file handle at once.
 */
async function readPart(file: FileHandle, start: number, bytes: Buffer): Promise<void> {
  for (let filled = 0; filled < bytes.length; ) {
    const { bytesRead } = await file.read(bytes, filled, bytes.length - filled, start + filled);
    if (bytesRead === 0) throw new Error(FILE_TOO_SHORT);
    filled += bytesRead;
  }
}

/**
 * Failures here are plain errors, not `ShareApiError`, so `uploadPart` regards them as worth
 * another attempt.
 */
async function putPart(url: string, bytes: Buffer, upload: StorageUpload): Promise<string> {
  const { statusCode, headers } = await putToStorage(url, bytes, upload);
  if (!isSuccess(statusCode)) throw new Error(`Part upload failed with status ${statusCode}.`);
  const { etag } = headers;
  if (!etag) throw new Error('R2 did not return an ETag for the uploaded part.');
  return String(etag);
}

/** Uploads the missing parts and returns all parts in order. The caller then completes the upload. */
export async function runMultipartUpload(
  plan: MultipartUploadPlan,
  { apiClient, onProgress, ...upload }: UploadDependencies,
): Promise<CompletedUploadPart[]> {
  const { signal } = upload;
  const repetition = { apiClient, signal };
  const etags = new Map<number, string>();
  let uploadedBytes = 0;
  // Must run once per part, or the part's bytes would be counted twice.
  const recordPart = ({ partNumber, etag }: CompletedUploadPart) => {
    etags.set(partNumber, etag);
    uploadedBytes += partByteRange(plan, partNumber).length;
  };
  const reportProgress = () => onProgress({ uploadedBytes, totalBytes: plan.fileSizeBytes });
  for (const part of plan.completedParts) recordPart(part);
  reportProgress();

  async function requestPartUrls(partNumbers: number[], idempotencyKey: string): Promise<Map<number, string>> {
    const request = { idempotencyKey, partNumbers };
    const { parts } = await apiClient.requestPartUrls(plan.uploadSessionId, request, plan.capabilityToken);
    return new Map(parts.map(({ partNumber, url }) => [partNumber, url]));
  }

  /** Uploads a part. Each further attempt requests a new URL, because the first may have expired without a network. */
  function uploadPart(partNumber: number, firstUrls: Map<number, string>, bytes: Buffer): Promise<string> {
    let urls: Map<number, string> | null = firstUrls;
    const attempt = async () => {
      const url = (urls ?? (await requestPartUrls([partNumber], randomUUID()))).get(partNumber);
      // Cleared before the upload starts, so that any later attempt asks for a new URL.
      urls = null;
      // This error type with status 200 is neither a lost connection nor a passing refusal, so it
      // ends the attempts at once.
      if (!url) throw new ShareApiError('INTERNAL_ERROR', `No signed URL returned for part ${partNumber}.`, 200);
      return putPart(url, bytes, upload);
    };
    const isNoAnswer = (error: unknown) => !(error instanceof ShareApiError);
    return repeatAttempt(attempt, isNoAnswer, MAX_PART_UPLOAD_ATTEMPTS, repetition);
  }

  async function uploadParts(file: FileHandle, partNumbers: number[], buffers: Buffer[]): Promise<void> {
    signal.throwIfAborted();
    // Created outside the repeated call, so that all repetitions for this batch carry the same
    // key.
    const idempotencyKey = randomUUID();
    const urls = await repeatCall(() => requestPartUrls(partNumbers, idempotencyKey), repetition);
    const waiting = [...partNumbers];
    const uploadWaiting = async (buffer: Buffer) => {
      // Taking a number from the queue involves no waiting, so two workers can't get the same
      // part. An empty queue gives undefined, which ends the loop.
      for (let partNumber = waiting.shift(); partNumber; partNumber = waiting.shift()) {
        const { start, length } = partByteRange(plan, partNumber);
        // A view of the worker's buffer, not a copy. The buffer is free for the next part only
        // after `uploadPart` has settled.
        const bytes = buffer.subarray(0, length);
        await readPart(file, start, bytes);
        recordPart({ partNumber, etag: await uploadPart(partNumber, urls, bytes) });
        reportProgress();
      }
    };
    // Errors of all parts of the upload. After the first, no new part starts, but running ones are awaited, since they
    // read the file.
    const failures: unknown[] = [];
    const stop = (error: unknown) => {
      failures.push(error);
      waiting.length = 0;
    };
    // Caught errors keep `Promise.all` from rejecting early, so the file isn't closed while a
    // worker still reads it.
    await Promise.all(buffers.map((buffer) => uploadWaiting(buffer).catch(stop)));
    if (failures.length > 0) throw failures[0];
  }

  const pending = Array.from({ length: plan.totalParts }, (_, index) => index + 1).filter((part) => !etags.has(part));
  if (pending.length > 0) {
    const file = await open(plan.localFilePath);
    try {
      // Checks the file's size before reserving memory, because the share service determines the size of the buffers.
      if ((await file.stat()).size < plan.fileSizeBytes) throw new Error(FILE_TOO_SHORT);
      // Reserved once for all batches. The memory isn't cleared, but `readPart` fills the used
      // section completely or throws.
      const buffers = Array.from({ length: Math.min(MAX_CONCURRENT_PART_UPLOADS, pending.length) }, () =>
        Buffer.allocUnsafeSlow(Math.min(plan.partSizeBytes, plan.fileSizeBytes)),
      );
      while (pending.length > 0) await uploadParts(file, pending.splice(0, MAX_PART_URLS_PER_REQUEST), buffers);
    } catch (error) {
      // After a cancellation, whatever error came up is reported as an AbortError.
      throw signal.aborted ? new DOMException('Upload cancelled.', 'AbortError') : error;
    } finally {
      await file.close();
    }
  }
  // Parts finish in any order, so the map's order can't be used.
  return [...etags].map(([partNumber, etag]) => ({ partNumber, etag })).sort((a, b) => a.partNumber - b.partNumber);
}
