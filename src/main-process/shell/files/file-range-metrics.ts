/*
 * Keeps running totals of file responses in one object of the module, which recording changes in
 * place until a reset replaces it.
 */
import type { FileRangeMetrics } from '#contracts/application/diagnostics';

const createMetrics = (): FileRangeMetrics => ({
  requests: 0,
  headRequests: 0,
  rangeRequests: 0,
  bytesServed: 0,
  largestResponseBytes: 0,
  statusCounts: {},
});

let metrics = createMetrics();

/** Records a response with its announced size, even if the page doesn't read all of it. */
export function recordFileRangeResponse(status: number, bytes: number, method: string, ranged: boolean): void {
  metrics.requests += 1;
  if (method === 'HEAD') metrics.headRequests += 1;
  if (ranged) metrics.rangeRequests += 1;
  metrics.bytesServed += bytes;
  metrics.largestResponseBytes = Math.max(metrics.largestResponseBytes, bytes);
  // The first response with a status finds no entry and counts from 0.
  metrics.statusCounts[status] = (metrics.statusCounts[status] ?? 0) + 1;
}

/**
 * Copies deeply, so that later responses don't change a snapshot's nested `statusCounts`.
 */
export const getFileRangeMetricsSnapshot = (): FileRangeMetrics => structuredClone(metrics);

export function resetFileRangeMetrics(): void {
  metrics = createMetrics();
}
