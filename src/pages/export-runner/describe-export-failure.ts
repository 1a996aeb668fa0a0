import { describeMediaElement, kindOfElement } from '#export-engine/sources/media-error';

function describeEvent(event: Event): string {
  if (event instanceof ErrorEvent) return event.message || 'Unhandled error event during export.';
  const { target, type } = event;
  if (target instanceof HTMLVideoElement || target instanceof HTMLImageElement) {
    return `Unhandled ${kindOfElement(target)} error during export${describeMediaElement(target, event)}.`;
  }
  return `${target instanceof Worker ? 'Export worker error event' : 'Unhandled export event'}${type && ` (${type})`}.`;
}

/**
 * Returns an error message for the user. `failure` can also be an event, with which media elements and workers report
 * errors.
 */
export function describeExportFailure(failure: unknown): string {
  if (failure instanceof Error && failure.message) return failure.message;
  if (failure instanceof Event) return describeEvent(failure);
  if (typeof failure === 'string' && failure) return failure;
  try {
    return JSON.stringify(failure) ?? String(failure);
  } catch {
    return String(failure);
  }
}
