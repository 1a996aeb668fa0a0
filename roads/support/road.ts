import { Machine, type MachineOptions } from './machine';

/** What went wrong, as far as the machine can still tell. */
async function keepEvidence(machine: Machine): Promise<void> {
  for (const [index, lumarek] of machine.launches.entries()) {
    machine.keep(`failed-${index + 1}.log`, lumarek.output);
    const picture = await lumarek.picture().catch(() => null);
    if (picture) machine.keep(`failed-${index + 1}.png`, picture);
  }
}

/**
 * Drives one road on a machine of its own and cleans up, whatever happens. Its last line of output is the result in
 * JSON.
 */
export async function road(
  name: string,
  drive: (machine: Machine) => Promise<void>,
  options?: MachineOptions,
): Promise<void> {
  const start = performance.now();
  const machine = await Machine.open(name, options);
  let isInterrupted = false;
  const interrupt = () => {
    if (isInterrupted) return;
    isInterrupted = true;
    void machine.close().then(() => process.exit(1));
  };
  process.on('SIGINT', interrupt).on('SIGTERM', interrupt);
  let ok = true;
  try {
    await drive(machine);
  } catch (error) {
    ok = false;
    console.error(error);
    await keepEvidence(machine);
  } finally {
    await machine.close();
  }
  const ms = Math.round(performance.now() - start);
  console.log(JSON.stringify({ road: name, ok, ms, files: machine.files }));
  process.exit(ok ? 0 : 1);
}
