import { readFileSync } from 'node:fs';
import { parse } from 'plist';
import { runCommand, runProgram } from '../run-program';

/** A login loads the person's launch agents. One that is unloaded has ended by itself: none here keeps running. */
await runCommand(([action, ...args]) => {
  const agentPath = args.at(-1);
  if (!agentPath || !['load', 'unload'].includes(action!)) throw new Error('usage: launchctl load|unload [--] FILE');
  const agent = parse(readFileSync(agentPath, 'utf8')) as { ProgramArguments: string[]; RunAtLoad?: boolean };
  const [program, ...programArguments] = agent.ProgramArguments;
  if (action === 'load' && agent.RunAtLoad) runProgram(program!, programArguments, { stdio: 'inherit' });
});
