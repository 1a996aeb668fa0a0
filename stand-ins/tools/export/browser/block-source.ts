import { CustomSource, type Source } from 'mediabunny';

const BLOCK_BYTES = 1024 * 1024;
const KEPT_BLOCKS = 4;

async function fetchRange(url: string, start: number, length: number): Promise<Response> {
  const response = await fetch(url, { headers: { Range: `bytes=${start}-${start + length - 1}` } });
  if (!response.ok) throw new Error(await response.text());
  return response;
}

/**
 * Reads a media file from the export helper in blocks. The library's own reader requests the whole rest of a file and
 * cancels the request later, when ten times as much has been sent.
 */
export function createBlockSource(url: string): Source {
  const blocks = new Map<number, Promise<ArrayBuffer>>();

  function getBlock(index: number): Promise<ArrayBuffer> {
    const block =
      blocks.get(index) ?? fetchRange(url, index * BLOCK_BYTES, BLOCK_BYTES).then((answer) => answer.arrayBuffer());
    blocks.set(index, block);
    if (blocks.size > KEPT_BLOCKS) blocks.delete(blocks.keys().next().value!);
    return block;
  }

  return new CustomSource({
    maxCacheSize: BLOCK_BYTES,
    getSize: async () => Number((await fetchRange(url, 0, 1)).headers.get('Content-Range')?.split('/')[1]),
    async read(start, end) {
      const bytes = new Uint8Array(end - start);
      for (let index = Math.floor(start / BLOCK_BYTES); index * BLOCK_BYTES < end; index++) {
        const offset = index * BLOCK_BYTES;
        const block = new Uint8Array(await getBlock(index));
        bytes.set(block.subarray(Math.max(0, start - offset), end - offset), Math.max(0, offset - start));
      }
      return bytes;
    },
  });
}
