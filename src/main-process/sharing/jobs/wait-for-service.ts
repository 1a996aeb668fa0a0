import { setTimeout as sleep } from 'node:timers/promises';
import { ShareApiError } from '../service/share-api-error';
import type { ShareJobRun } from './share-job-run';

const LIMIT_MS = 2 * 60 * 1000;
const PAUSE_MS = 2000;

/** At login the application often starts before the network. Any answer of the service ends the wait. */
export async function waitForService({ dependencies: { apiClient }, signal }: ShareJobRun): Promise<void> {
  for (const endMs = Date.now() + LIMIT_MS; Date.now() < endMs; await sleep(PAUSE_MS, undefined, { signal })) {
    try {
      await apiClient.getCapabilities();
      return;
    } catch (error) {
      if (error instanceof ShareApiError) return;
    }
  }
}
