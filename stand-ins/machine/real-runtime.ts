import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { existsSync, readFileSync } from 'node:fs';
import type { AddressInfo } from 'node:net';
import path from 'node:path';
import { preview } from 'vite';
import { projectFolder } from '../project-folder';

const runtimePackage = path.join(projectFolder(), 'node_modules/electron');

/**
 * Returns the path of the Electron program if it was downloaded, else null. Importing the package instead would start
 * the download.
 */
export function findRealRuntime(): string | null {
  try {
    const program = path.join(runtimePackage, 'dist', readFileSync(path.join(runtimePackage, 'path.txt'), 'utf8'));
    return existsSync(program) ? program : null;
  } catch {
    return null;
  }
}

/** Runs the application, and again after each relaunch that it asks for. */
export async function runWithRelaunches(program: string, args: string[], environment: NodeJS.ProcessEnv) {
  for (let isWanted = true; isWanted; ) {
    isWanted = false;
    const options = ['--require', path.join(projectFolder(), 'stand-ins/machine/leave-relaunch.cjs'), ...args];
    const application = spawn(program, options, { env: environment, stdio: ['inherit', 'inherit', 'inherit', 'ipc'] });
    application.on('message', () => {
      isWanted = true;
    });
    // Waits for the end of all messages, because the last one may arrive after the application's exit.
    await once(application, 'close');
  }
}

interface RealRuntimeOptions {
  /**
   * First port to try for the pages' server. The port is part of the pages' origin, to which their stored data belongs.
   */
  port: number;
  files: string[];
}

/** Runs the application on the real Electron and serves its pages. Resolves once the application has ended. */
export async function runOnRealRuntime(
  program: string,
  { port: preferredPort, files }: RealRuntimeOptions,
  environment: NodeJS.ProcessEnv,
): Promise<void> {
  const root = projectFolder();
  const pages = await preview({
    configFile: path.join(root, 'vite.config.ts'),
    appType: 'mpa',
    preview: { host: 'localhost', port: preferredPort },
  });
  const { port } = pages.httpServer.address() as AddressInfo;
  console.log(`Lumarek runs in windows of its own. Its pages come from http://localhost:${port}/`);
  const signIn = ['--require', path.join(root, 'dist/e2e/sign-in.cjs')];
  const rules = `--host-resolver-rules=${environment.LUMAREK_BROWSER_HOSTS}`;
  try {
    await runWithRelaunches(program, [...signIn, rules, root, ...files], {
      ...process.env,
      ...environment,
      PORT: String(port),
    });
  } finally {
    await pages.close();
  }
}
