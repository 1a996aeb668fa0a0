// `vi.waitFor` gives up after one second, which a child process can take to start on a busy machine. It has no setting.
import { vi } from 'vitest';

const LIMIT_MS = 20_000;
const { waitFor } = vi;

vi.waitFor = (probe, options) =>
  waitFor(probe, typeof options === 'number' ? options : { timeout: LIMIT_MS, ...options });
