import { randomUUID } from 'node:crypto';
import { type FileHandle, open } from 'node:fs/promises';
import http, { type IncomingMessage } from 'node:http';
import https from 'node:https';
import { setTimeout as sleep } from 'node:timers/promises';
import { type CompletedUploadPart, MAX_PART_URLS_PER_REQUEST } from '#contracts/sharing/share-service';
import type { ShareApiClient } from './share-api-client';

const MAX_CONCURRENT_PART_UPLOADS = 3;
const MAX_PART_UPLOAD_ATTEMPTS = 5;
const BASE_BACKOFF_MS = 500;
const MAX_BACKOFF_MS = 15_000;
/** How long a connection may move no byte before the attempt counts as failed. */
const STALL_TIMEOUT_MS = 120_000;

interface MultipartUploadPlan {
  uploadSessionId: string;
  capabilityToken: string;
  localFilePath: string;
  fileSizeBytes: number;
  partSizeBytes: number;
  totalParts: number;
  /** What the storage holds already. */
  completedParts: readonly CompletedUploadPart[];
}

interface UploadDependencies {
  apiClient: Pick<ShareApiClient, 'requestPartUrls'>;
  signal: AbortSignal;
  onProgress(progress: { uploadedBytes: number; totalBytes: number }): void;
}

function partByteRange({ partSizeBytes, fileSizeBytes }: MultipartUploadPlan, partNumber: number) {
  const start = (partNumber - 1) * partSizeBytes;
  return { start, length: Math.min(partSizeBytes, fileSizeBytes - start) };
}

const backoffWithJitter = (attempt: number) =>
  Math.random() * Math.min(MAX_BACKOFF_MS, BASE_BACKOFF_MS * 2 ** (attempt - 1));

async function readPart(file: FileHandle, start: number, bytes: Buffer): Promise<void> {
  for (let filled = 0; filled < bytes.length; ) {
    const { bytesRead } = await file.read(bytes, filled, bytes.length - filled, start + filled);
    if (bytesRead === 0) throw new Error('The exported file is shorter than the upload expects.');
    filled += bytesRead;
  }
}

/** Not by `fetch`, which copies the bytes on their way and takes more than twice as long. */
function put(url: string, bytes: Buffer, signal: AbortSignal): Promise<IncomingMessage> {
  return new Promise((resolve, reject) => {
    const client = new URL(url).protocol === 'https:' ? https : http;
    const request = client.request(url, { method: 'PUT', signal, timeout: STALL_TIMEOUT_MS }, (response) => {
      response
        .on('error', reject)
        .on('end', () => resolve(response))
        .resume();
    });
    request.on('timeout', () => request.destroy(new Error('The upload has stalled. Check your connection.')));
    request.on('error', reject).end(bytes);
  });
}

async function putPart(url: string, bytes: Buffer, signal: AbortSignal): Promise<string> {
  const { statusCode = 0, headers } = await put(url, bytes, signal);
  if (statusCode < 200 || statusCode > 299) throw new Error(`Part upload failed with status ${statusCode}.`);
  const { etag } = headers;
  if (!etag) throw new Error('R2 did not return an ETag for the uploaded part.');
  return etag;
}

async function uploadPartWithRetry(url: string, bytes: Buffer, signal: AbortSignal): Promise<string> {
  for (let attempt = 1; ; attempt++) {
    try {
      return await putPart(url, bytes, signal);
    } catch (error) {
      if (signal.aborted || attempt === MAX_PART_UPLOAD_ATTEMPTS) throw error;
      await sleep(backoffWithJitter(attempt), undefined, { signal });
    }
  }
}

/** Sends the parts that the storage lacks, and gives all parts in order. Completing the upload is the caller's step. */
export async function runMultipartUpload(
  plan: MultipartUploadPlan,
  { apiClient, signal, onProgress }: UploadDependencies,
): Promise<CompletedUploadPart[]> {
  const etags = new Map<number, string>();
  let uploadedBytes = 0;
  const recordPart = ({ partNumber, etag }: CompletedUploadPart) => {
    etags.set(partNumber, etag);
    uploadedBytes += partByteRange(plan, partNumber).length;
  };
  const reportProgress = () => onProgress({ uploadedBytes, totalBytes: plan.fileSizeBytes });
  for (const part of plan.completedParts) recordPart(part);
  reportProgress();

  async function uploadParts(file: FileHandle, partNumbers: number[], buffers: Buffer[]): Promise<void> {
    signal.throwIfAborted();
    const request = { idempotencyKey: randomUUID(), partNumbers };
    const { parts } = await apiClient.requestPartUrls(plan.uploadSessionId, request, plan.capabilityToken);
    const waiting = [...partNumbers];
    const uploadWaiting = async (buffer: Buffer) => {
      for (let partNumber = waiting.shift(); partNumber; partNumber = waiting.shift()) {
        const url = parts.find((part) => part.partNumber === partNumber)?.url;
        if (!url) throw new Error(`No signed URL returned for part ${partNumber}.`);
        const { start, length } = partByteRange(plan, partNumber);
        const bytes = buffer.subarray(0, length);
        await readPart(file, start, bytes);
        recordPart({ partNumber, etag: await uploadPartWithRetry(url, bytes, signal) });
        reportProgress();
      }
    };
    // After a failure no part starts, and those under way are awaited: they still read the file.
    const failures: unknown[] = [];
    const stop = (error: unknown) => {
      failures.push(error);
      waiting.length = 0;
    };
    await Promise.all(buffers.map((buffer) => uploadWaiting(buffer).catch(stop)));
    if (failures.length > 0) throw failures[0];
  }

  const pending = Array.from({ length: plan.totalParts }, (_, index) => index + 1).filter((part) => !etags.has(part));
  if (pending.length > 0) {
    const buffers = Array.from({ length: Math.min(MAX_CONCURRENT_PART_UPLOADS, pending.length) }, () =>
      Buffer.allocUnsafeSlow(Math.min(plan.partSizeBytes, plan.fileSizeBytes)),
    );
    const file = await open(plan.localFilePath);
    try {
      while (pending.length > 0) await uploadParts(file, pending.splice(0, MAX_PART_URLS_PER_REQUEST), buffers);
    } catch (error) {
      throw signal.aborted ? new DOMException('Upload cancelled.', 'AbortError') : error;
    } finally {
      await file.close();
    }
  }
  return [...etags].map(([partNumber, etag]) => ({ partNumber, etag })).sort((a, b) => a.partNumber - b.partNumber);
}
