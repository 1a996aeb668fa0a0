import { createHash } from 'node:crypto';
import { readFileSync } from 'node:fs';
import { createServer, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import path from 'node:path';
import { projectFolder } from '../project-folder';

/**
 * Archive with the real model's folder and file names, but no trained weights. The real engine loads it and recognises
 * the word "sound" in every clip that isn't silent.
 */
const ARCHIVE_FILE = 'stand-ins/cloud/tiny-speech-model.tar.bz2';

/** Function that sends the speech model's archive, or fails in a way that a test chooses. */
export type Delivery = (response: ServerResponse, bytes: Buffer) => void;

export interface ModelHost {
  readonly archive: { url: string; bytes: number; sha256: string };
  /** Fault that a test has set in place of the normal delivery of the speech model, or null. */
  fault: Delivery | null;
  close(): Promise<void>;
}

/** Serves the speech model. Like the real host, it redirects to the address of the file. */
export async function startModelHost(): Promise<ModelHost> {
  const bytes = readFileSync(path.join(projectFolder(), ARCHIVE_FILE));
  const server = createServer((request, response) => {
    if (request.url !== '/files/model') response.writeHead(302, { Location: '/files/model' }).end();
    else if (host.fault) host.fault(response, bytes);
    else response.end(bytes);
  });
  await new Promise<void>((resolve, reject) => server.once('error', reject).listen(0, '127.0.0.1', resolve));
  const host: ModelHost = {
    archive: {
      url: `http://127.0.0.1:${(server.address() as AddressInfo).port}/releases/model.tar.bz2`,
      bytes: bytes.length,
      sha256: createHash('sha256').update(bytes).digest('hex'),
    },
    fault: null,
    close: () =>
      new Promise((resolve) => {
        server.close(() => resolve());
        server.closeAllConnections();
      }),
  };
  return host;
}
