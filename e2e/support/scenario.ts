import { Machine, type MachineOptions } from './machine';
import { untilWindowsArePainted } from './screen-pixels';

/** Saves the output and a picture of each launched application after an error. */
async function keepEvidence(machines: Machine[]): Promise<void> {
  const launches = machines.flatMap((machine) => machine.launches.map((lumarek) => ({ machine, lumarek })));
  for (const [index, { machine, lumarek }] of launches.entries()) {
    machine.keep(`failed-${index + 1}.log`, lumarek.output);
    const picture = await lumarek.picture().catch(() => null);
    if (picture) machine.keep(`failed-${index + 1}.png`, picture);
  }
}

interface ScenarioOptions extends MachineOptions {
  /** Number of machines that the scenario uses at the same time. */
  machineCount?: number;
}

export interface ScenarioResult {
  ok: boolean;
  error?: unknown;
  /** Files that were saved for inspection. */
  files: string[];
}

/** Runs the scenario once on new machines, and always cleans up. */
export async function driveOnce(
  name: string,
  drive: (...machines: Machine[]) => Promise<void>,
  { machineCount = 1, ...options }: ScenarioOptions = {},
): Promise<ScenarioResult> {
  const machines = await Promise.all(Array.from({ length: machineCount }, () => Machine.open(name, options)));
  const close = () => Promise.all(machines.map((machine) => machine.close()));
  let isInterrupted = false;
  const interrupt = () => {
    if (isInterrupted) return;
    isInterrupted = true;
    void close().then(() => process.exit(1));
  };
  process.on('SIGINT', interrupt).on('SIGTERM', interrupt);
  const filesOf = () => machines.flatMap(({ files }) => files);
  try {
    if (options.withWindows) await Promise.all(machines.map(untilWindowsArePainted));
    await drive(...machines);
    return { ok: true, files: filesOf() };
  } catch (error) {
    console.error(error);
    await keepEvidence(machines);
    return { ok: false, error, files: filesOf() };
  } finally {
    await close();
    process.off('SIGINT', interrupt).off('SIGTERM', interrupt);
  }
}

/** Prints the result as JSON on the last line and ends the process. */
export function finish(name: string, start: number, { ok, files }: Omit<ScenarioResult, 'error'>): never {
  console.log(JSON.stringify({ scenario: name, ok, ms: Math.round(performance.now() - start), files }));
  process.exit(ok ? 0 : 1);
}

/** Runs a scenario as a complete program. */
export async function scenario(...[name, drive, options]: Parameters<typeof driveOnce>): Promise<never> {
  const start = performance.now();
  return finish(name, start, await driveOnce(name, drive, options));
}
