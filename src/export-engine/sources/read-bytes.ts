/** Reads a part of a file, and the size of the whole file. */
export async function readBytes(url: string, start: number, length: number) {
  const response = await fetch(url, { headers: { Range: `bytes=${start}-${start + length - 1}` } });
  const fileBytes = Number(response.headers.get('Content-Range')?.split('/')[1]);
  return { data: new DataView(await response.arrayBuffer()), fileBytes };
}
