/** Transfers files between the desktop and the person's browser, which may run on another machine. */
import { createReadStream } from 'node:fs';
import { type FileHandle, mkdir, open, rm, stat } from 'node:fs/promises';
import type { IncomingMessage, ServerResponse } from 'node:http';
import os from 'node:os';
import path from 'node:path';
import { pipeline } from 'node:stream/promises';
import { startProgram } from '../../start-program';

/**
 * Tries `a.txt`, then `a 2.txt`, `a 3.txt` and so on. With 'wx', opening fails if the name is
 * taken, so two simultaneous uploads can't get the same file. The caller receives the open handle.
 */
async function createBesideNamesakes(folder: string, fileName: string): Promise<[string, FileHandle]> {
  const { name, ext } = path.parse(fileName);
  for (let count = 1; ; count++) {
    const filePath = path.join(folder, count === 1 ? fileName : `${name} ${count}${ext}`);
    try {
      return [filePath, await open(filePath, 'wx')];
    } catch (error) {
      // Only a taken name leads to another try. Any other error, such as a missing permission,
      // would repeat for every count and never end the loop.
      if ((error as NodeJS.ErrnoException).code !== 'EEXIST') throw error;
    }
  }
}

/** Saves an uploaded file in the Downloads folder and answers with its path. */
export async function receiveUpload(
  encodedName: string,
  request: IncomingMessage,
  response: ServerResponse,
): Promise<void> {
  const name = decodeURIComponent(encodedName);
  // Tested after decoding, because `%2F` becomes a slash only then. Refuses an empty name, `.`,
  // `..` and names with a slash, but lets `.env` pass.
  if (/^\.{0,2}$|\//.test(name)) throw new Error(`"${name}" can't be the name of a file.`);
  const folder = path.join(os.homedir(), 'Downloads');
  await mkdir(folder, { recursive: true });
  const [filePath, file] = await createBesideNamesakes(folder, name);
  try {
    await pipeline(request, file.createWriteStream());
  } catch (error) {
    // Removes the incomplete file when the upload breaks off, so that it doesn't occupy the name.
    await rm(filePath, { force: true });
    throw error;
  }
  response.writeHead(200, { 'Content-Type': 'text/plain; charset=utf-8' }).end(filePath);
}

/** Sends a file. A folder, such as a project, is sent as a tar archive. */
export async function sendDownload(filePath: string | undefined, response: ServerResponse): Promise<void> {
  if (filePath === undefined) throw new Error('Only a file that the application has shown can be downloaded.');
  const isFolder = (await stat(filePath)).isDirectory();
  const name = path.basename(filePath);
  // With `-C`, the entries of the archive begin at the folder's own name instead of the full path.
  // The `--` keeps a name that starts with a dash from being read as an option.
  const content = isFolder
    ? startProgram('tar', ['-c', '-C', path.dirname(filePath), '--', name], { stdio: ['ignore', 'pipe', 'ignore'] })
        .stdout!
    : createReadStream(filePath);
  response.writeHead(200, {
    'Content-Type': 'application/octet-stream',
    'Content-Disposition': `attachment; filename*=UTF-8''${encodeURIComponent(isFolder ? `${name}.tar` : name)}`,
  });
  await pipeline(content, response);
}
