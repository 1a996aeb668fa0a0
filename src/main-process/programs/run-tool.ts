import { execFileSync } from 'node:child_process';
import { existsSync } from 'node:fs';
import path from 'node:path';
import { readEnvironmentSetting } from '../environment-setting';
import { type RunOptions, runProgram } from './run-program';

/**
 * The system's own program, unless the desktop stand-in has one in its place. Those lie first in PATH too, but some
 * tools are called by their full path.
 */
function findTool(program: string): string {
  const folder = readEnvironmentSetting('LUMAREK_SYSTEM_TOOLS');
  const replacement = folder && path.join(folder, path.basename(program));
  return replacement && existsSync(replacement) ? replacement : program;
}

/** Runs a tool of the system to its end and gives what it printed. The arguments are a list: no shell reads them. */
export async function runTool(program: string, args: readonly string[], options: RunOptions = {}): Promise<string> {
  const { stdout } = await runProgram(findTool(program), args, options);
  return stdout;
}

/** The same while everything else waits: for the moment of quitting, and for answers that can't come later. */
export function runToolSync(program: string, args: readonly string[], { timeoutMs }: { timeoutMs: number }): string {
  return execFileSync(findTool(program), args, { timeout: timeoutMs, encoding: 'utf8', stdio: 'pipe' });
}
