import { execFileSync } from 'node:child_process';
import { existsSync } from 'node:fs';
import path from 'node:path';
import { readEnvironmentSetting } from '../environment-setting';
import { type RunOptions, runProgram } from './run-program';

/**
 * Returns the simulated desktop's replacement for a system tool, or else the tool itself. `PATH` isn't enough, since
 * some tools are called by their full path.
 */
function findTool(program: string): string {
  const folder = readEnvironmentSetting('LUMAREK_SYSTEM_TOOLS');
  const replacement = folder && path.join(folder, path.basename(program));
  return replacement && existsSync(replacement) ? replacement : program;
}

/** Runs a system tool and returns its output. No shell parses the arguments. */
export async function runTool(program: string, args: readonly string[], options: RunOptions = {}): Promise<string> {
  const { stdout } = await runProgram(findTool(program), args, options);
  return stdout;
}

/** Runs a system tool synchronously, for the quit and for results that are needed immediately. */
export function runToolSync(program: string, args: readonly string[], { timeoutMs }: { timeoutMs: number }): string {
  return execFileSync(findTool(program), args, { timeout: timeoutMs, encoding: 'utf8', stdio: 'pipe' });
}
