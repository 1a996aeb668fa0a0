/** False once a local file was moved or deleted. The page's cache would go on giving a picture that is on show. */
export async function isReadable(url: string): Promise<boolean> {
  const response = await fetch(url, { cache: 'no-store' }).catch(() => null);
  response?.body?.cancel().catch(() => {});
  return response?.ok ?? false;
}
