/** Whether a URL can still be loaded. Skips the page's cache, which keeps pictures whose file was moved or deleted. */
export async function isReadable(url: string): Promise<boolean> {
  const response = await fetch(url, { cache: 'no-store' }).catch(() => null);
  response?.body?.cancel().catch(() => {});
  return response?.ok ?? false;
}
