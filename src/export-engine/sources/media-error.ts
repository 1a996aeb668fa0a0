/**
 * Media error codes start at 1, so a code's name is at index code - 1. A code without a name here
 * is shown as a number.
 */
const MEDIA_ERROR_NAMES = ['MEDIA_ERR_ABORTED', 'MEDIA_ERR_NETWORK', 'MEDIA_ERR_DECODE', 'MEDIA_ERR_SRC_NOT_SUPPORTED'];

export type MediaElement = HTMLVideoElement | HTMLImageElement;

export const kindOfElement = (element: MediaElement) => (element instanceof HTMLVideoElement ? 'video' : 'image');

/** Describes the error of a media element in parentheses, with a space before them. Empty if there are no details. */
export function describeMediaElement(element: MediaElement, event: Event): string {
  const video = element instanceof HTMLVideoElement ? element : undefined;
  const error = video?.error ?? undefined;
  // Images have only the address and the event type to show. Zero is kept, as only undefined and
  // empty values are dropped: " (src=blob:x, readyState=0, networkState=3, event=error)".
  const details = Object.entries({
    src: element.currentSrc || element.src,
    readyState: video?.readyState,
    networkState: video?.networkState,
    mediaError: error && (MEDIA_ERROR_NAMES[error.code - 1] ?? error.code),
    mediaMessage: error?.message,
    event: event.type,
  }).flatMap(([name, value]) => (value === undefined || value === '' ? [] : `${name}=${value}`));
  return details.length > 0 ? ` (${details.join(', ')})` : '';
}

/**
 * Names the source as the caller gave it, since the element's own address may be a blob URL that
 * says nothing about the file.
 */
export const describeMediaLoadError = (source: string, element: MediaElement, event: Event): Error =>
  new Error(`Failed to load ${kindOfElement(element)} from ${source}${describeMediaElement(element, event)}.`);
