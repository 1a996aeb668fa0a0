/** Creates a URL that shows a blob. It must be revoked when the media is no longer used. */
export const createManagedObjectUrl = (blob: Blob): string => URL.createObjectURL(blob);

/** Frees the memory of a blob URL. Other URLs are ignored. */
export function revokeManagedObjectUrl(url: string | null | undefined): void {
  if (url?.startsWith('blob:')) URL.revokeObjectURL(url);
}

export function revokeManagedObjectUrls(urls: Iterable<string | null | undefined>): void {
  for (const url of urls) revokeManagedObjectUrl(url);
}
