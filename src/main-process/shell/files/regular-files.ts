/**
 * Reads files that may come from somebody else. Named pipes and devices are refused, since reading from them might
 * never end.
 */
import { constants, type Stats } from 'node:fs';
import { type FileHandle, open } from 'node:fs/promises';

/**
 * Opens a file without blocking. Otherwise, opening a named pipe could block forever, together with one of Node's few
 * file threads.
 */
export async function openRegularFile(filePath: string): Promise<{ file: FileHandle; facts: Stats }> {
  const file = await open(filePath, constants.O_RDONLY | constants.O_NONBLOCK);
  try {
    const facts = await file.stat();
    if (!facts.isFile()) throw new Error(`"${filePath}" is no regular file.`);
    return { file, facts };
  } catch (error) {
    await file.close();
    throw error;
  }
}

async function readRegularFile(filePath: string): Promise<Buffer> {
  const { file } = await openRegularFile(filePath);
  try {
    return await file.readFile();
  } finally {
    await file.close();
  }
}

export const readRegularTextFile = async (filePath: string) => (await readRegularFile(filePath)).toString('utf8');
