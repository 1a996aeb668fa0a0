import { type FileHandle, open, readdir } from 'node:fs/promises';
import path from 'node:path';

/** Length of the UUID at the end of each file, which names the worker. */
const ID_BYTES = 36;

interface PixelFile {
  file: FileHandle;
  /** Buffer that is reused for each picture. */
  pixels: Buffer;
}

async function readId(file: FileHandle, byteLength: number): Promise<string> {
  const { buffer, bytesRead } = await file.read(Buffer.alloc(ID_BYTES), 0, ID_BYTES, byteLength);
  return buffer.toString('latin1', 0, bytesRead);
}

/** Finds the files in which the browser's workers pass pictures. Only the browser knows their names. */
export class PixelFiles {
  private readonly found = new Map<string, Promise<PixelFile>>();

  constructor(private readonly folder: string) {}

  /** Reads the picture that a worker has written. The worker's next picture overwrites the buffer. */
  async read(id: string): Promise<Buffer> {
    const finding = this.found.get(id) ?? this.find(id);
    this.found.set(id, finding);
    const { file, pixels } = await finding;
    for (let at = 0; at < pixels.length; ) {
      const { bytesRead } = await file.read(pixels, at, pixels.length - at, at);
      if (bytesRead === 0) throw new Error('A picture has fewer pixels than expected.');
      at += bytesRead;
    }
    return pixels;
  }

  async close(): Promise<void> {
    for (const finding of this.found.values()) await finding.then(({ file }) => file.close()).catch(() => {});
  }

  private async find(id: string): Promise<PixelFile> {
    for (const entry of await readdir(this.folder, { recursive: true, withFileTypes: true })) {
      if (!entry.isFile()) continue;
      const file = await open(path.join(entry.parentPath, entry.name));
      const byteLength = (await file.stat()).size - ID_BYTES;
      if (byteLength > 0 && (await readId(file, byteLength)) === id) return { file, pixels: Buffer.alloc(byteLength) };
      await file.close();
    }
    throw new Error(`The browser's pixels are not in "${this.folder}".`);
  }
}
