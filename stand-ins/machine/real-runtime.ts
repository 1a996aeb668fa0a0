import { spawn } from 'node:child_process';
import { existsSync, readFileSync } from 'node:fs';
import type { AddressInfo } from 'node:net';
import path from 'node:path';
import { preview } from 'vite';
import { projectFolder } from '../project-folder';

const runtimePackage = path.join(projectFolder(), 'node_modules/electron');

/**
 * The program that the runtime's package downloads on request; null while it has not. The package itself is not asked:
 * it would begin to download.
 */
export function findRealRuntime(): string | null {
  try {
    const program = path.join(runtimePackage, 'dist', readFileSync(path.join(runtimePackage, 'path.txt'), 'utf8'));
    return existsSync(program) ? program : null;
  } catch {
    return null;
  }
}

/** Runs the application in windows of its own, with its pages served on a port, and resolves once it has ended. */
export async function runOnRealRuntime(
  program: string,
  files: string[],
  environment: NodeJS.ProcessEnv,
): Promise<void> {
  const root = projectFolder();
  const pages = await preview({
    configFile: path.join(root, 'vite.config.ts'),
    appType: 'mpa',
    preview: { host: 'localhost', port: 0 },
  });
  const { port } = pages.httpServer.address() as AddressInfo;
  console.log(`Lumarek runs in windows of its own. Its pages come from http://localhost:${port}/`);
  const application = spawn(
    program,
    [
      `--host-resolver-rules=${environment.LUMAREK_BROWSER_HOSTS}`,
      '--require',
      path.join(root, 'dist/e2e/sign-in.cjs'),
      root,
      ...files,
    ],
    {
      env: { ...process.env, ...environment, PORT: String(port) },
      stdio: 'inherit',
    },
  );
  await new Promise<void>((resolve, reject) => application.once('error', reject).once('exit', () => resolve()));
  await pages.close();
}
