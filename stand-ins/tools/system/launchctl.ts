/*
 * Parses a launch agent's property list and runs its program if RunAtLoad is set.
 */
import { readFileSync } from 'node:fs';
import { parse } from 'plist';
import { runCommand, runProgram } from '../run-program';

/** Loads the person's launch agents, as a login does. */
await runCommand(([action, agentPath]) => {
  if (!agentPath || action !== 'load') throw new Error('usage: launchctl load FILE');
  const agent = parse(readFileSync(agentPath, 'utf8')) as { ProgramArguments: string[]; RunAtLoad?: boolean };
  // The first entry is the program and the rest are its arguments.
  const [program, ...programArguments] = agent.ProgramArguments;
  if (agent.RunAtLoad) runProgram(program!, programArguments, { stdio: 'inherit' });
});
