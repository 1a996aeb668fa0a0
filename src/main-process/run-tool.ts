import { execFile } from 'node:child_process';
import { promisify } from 'node:util';

const execute = promisify(execFile);

interface ToolOptions {
  timeoutMs: number;
  /** What the program reads on its standard input. */
  input?: string;
}

/** Runs a program to its end and gives what it printed. The arguments are a list: no shell reads them. */
export async function runTool(program: string, args: readonly string[], options: ToolOptions): Promise<string> {
  const running = execute(program, args, { timeout: options.timeoutMs });
  // A program that ends without reading its input closes the pipe; its exit status tells whether that is a fault.
  running.child.stdin?.on('error', () => {}).end(options.input);
  const { stdout } = await running;
  return stdout;
}
