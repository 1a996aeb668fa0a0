import { logMainError } from './diagnostics/error-log';

export function reportFailedStep(scope: string, name: string, error: unknown): void {
  console.error(`[${scope}] failed to ${name}:`, error);
  logMainError(`${scope}.${name}`, error);
}

/** Runs each step in order. If one throws, the error is logged with its name, and the next steps still run. */
export function attemptEach(scope: string, steps: Record<string, () => void>): void {
  for (const [name, run] of Object.entries(steps)) {
    try {
      run();
    } catch (error) {
      reportFailedStep(scope, name, error);
    }
  }
}
