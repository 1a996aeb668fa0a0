import { Machine, type MachineOptions } from './machine';
import { untilWindowsArePainted } from './screen-pixels';

/** What went wrong, as far as the machine can still tell. */
async function keepEvidence(machines: Machine[]): Promise<void> {
  const launches = machines.flatMap((machine) => machine.launches.map((lumarek) => ({ machine, lumarek })));
  for (const [index, { machine, lumarek }] of launches.entries()) {
    machine.keep(`failed-${index + 1}.log`, lumarek.output);
    const picture = await lumarek.picture().catch(() => null);
    if (picture) machine.keep(`failed-${index + 1}.png`, picture);
  }
}

interface ScenarioOptions extends MachineOptions {
  /** How many the scenario needs at the same time. */
  machineCount?: number;
}

/**
 * Drives one scenario on machines of its own and cleans up, whatever happens. Its last line of output is the result in
 * JSON.
 */
export async function scenario(
  name: string,
  drive: (...machines: Machine[]) => Promise<void>,
  { machineCount = 1, ...options }: ScenarioOptions = {},
): Promise<void> {
  const start = performance.now();
  const machines = await Promise.all(Array.from({ length: machineCount }, () => Machine.open(name, options)));
  const close = () => Promise.all(machines.map((machine) => machine.close()));
  let isInterrupted = false;
  const interrupt = () => {
    if (isInterrupted) return;
    isInterrupted = true;
    void close().then(() => process.exit(1));
  };
  process.on('SIGINT', interrupt).on('SIGTERM', interrupt);
  let ok = true;
  try {
    if (options.withWindows) await Promise.all(machines.map(untilWindowsArePainted));
    await drive(...machines);
  } catch (error) {
    ok = false;
    console.error(error);
    await keepEvidence(machines);
  } finally {
    await close();
  }
  const ms = Math.round(performance.now() - start);
  console.log(JSON.stringify({ scenario: name, ok, ms, files: machines.flatMap(({ files }) => files) }));
  process.exit(ok ? 0 : 1);
}
