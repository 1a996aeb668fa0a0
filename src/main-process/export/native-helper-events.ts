/*
 * Turns the helper's JSON events into job changes without touching the job itself. Fields that are
 * passed on go through a type check, so a value of the wrong type counts as missing and gives way
 * to a default, the current snapshot's value or undefined. The caller then reports the change, or
 * first checks the video if it is cropped.
 */
import { isJsonObject } from '#contracts/base/json';
import type { ExportJobSnapshot } from '#contracts/export/export-job';
import { failed, type SnapshotChange } from './export-job';

const DEFAULT_FAILURE = 'Native export failed.';

const text = (value: unknown) => (typeof value === 'string' ? value : undefined);
/**
 * Doesn't convert: a progress of "0.5" as a string gives undefined.
 */
const number = (value: unknown) => (typeof value === 'number' ? value : undefined);

/**
 * Converts an event of the native export helper into changes of its job. An unknown type of event counts as a failure.
 */
export function toSnapshotChange(event: Record<string, unknown>, current: ExportJobSnapshot): SnapshotChange {
  const helperVersion = text(event.helperVersion);
  const message = text(event.message);
  const fallbackReason = text(event.fallbackReason);
  switch (event.type) {
    case 'started':
      return { stage: 'preparing', helperVersion, message: message ?? 'Native export helper started.' };
    case 'progress':
      return {
        stage: text(event.stage) ?? 'rendering',
        substage: text(event.substage),
        progress: number(event.progress),
        liveSecondsLeft: number(event.liveSecondsLeft),
        framesEncoded: number(event.framesEncoded),
        framesTotal: number(event.framesTotal),
        encodeFps: number(event.encodeFps),
        helperVersion,
        message,
      };
    case 'telemetry':
      // An event without a valid report or message keeps the current ones.
      return {
        telemetrySummary: isJsonObject(event.performanceReport) ? event.performanceReport : current.telemetrySummary,
        helperVersion,
        fallbackReason,
        message: message ?? current.message,
      };
    // The caller recognises a finished video by this status, and replaces filePath if the video
    // was cropped.
    case 'completed':
      return {
        stage: 'completed',
        status: 'completed',
        progress: 1,
        filePath: text(event.filePath) ?? current.outputPath,
        fileSizeBytes: number(event.fileSizeBytes),
        helperVersion,
        message: message ?? 'Export complete.',
      };
    // Also catches events without a type. If both texts are missing, the default serves as both.
    default:
      return {
        ...failed(message ?? DEFAULT_FAILURE, text(event.errorMessage) ?? DEFAULT_FAILURE),
        helperVersion,
        fallbackReason,
      };
  }
}
