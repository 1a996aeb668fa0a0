/** Sends a request to the export helper, which has served this script. */
export async function askHelper(route: string, body: BodyInit = ''): Promise<Response> {
  const response = await fetch(route, { method: 'POST', body });
  if (!response.ok) throw new Error(await response.text());
  return response;
}

export const urlOfMedia = (source: string): string =>
  source.startsWith('/') ? new URL(`file?path=${encodeURIComponent(source)}`, location.href).href : source;
