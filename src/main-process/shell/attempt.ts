import { logMainError } from './diagnostics/error-log';

export function reportFailedStep(scope: string, name: string, error: unknown): void {
  console.error(`[${scope}] failed to ${name}:`, error);
  logMainError(`${scope}.${name}`, error);
}

/** Runs each step in order. A step that fails is logged by its name, and the next ones run all the same. */
export function attemptEach(scope: string, steps: Record<string, () => void>): void {
  for (const [name, run] of Object.entries(steps)) {
    try {
      run();
    } catch (error) {
      reportFailedStep(scope, name, error);
    }
  }
}
