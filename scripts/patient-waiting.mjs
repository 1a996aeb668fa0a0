// Extends the time limit of `vi.waitFor`. The default of one second is too short for starting a process on a busy
// machine, and there is no setting for it.
import { vi } from 'vitest';

const LIMIT_MS = 60_000;
const { waitFor } = vi;

vi.waitFor = (probe, options) =>
  waitFor(probe, typeof options === 'number' ? options : { timeout: LIMIT_MS, ...options });
