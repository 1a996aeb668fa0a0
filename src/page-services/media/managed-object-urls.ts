/** An address under which the page can show a blob. Whoever drops the media revokes it. */
export const createManagedObjectUrl = (blob: Blob): string => URL.createObjectURL(blob);

/** Takes any address of a document: only a blob's holds memory. */
export function revokeManagedObjectUrl(url: string | null | undefined): void {
  if (url?.startsWith('blob:')) URL.revokeObjectURL(url);
}

export function revokeManagedObjectUrls(urls: Iterable<string | null | undefined>): void {
  for (const url of urls) revokeManagedObjectUrl(url);
}
