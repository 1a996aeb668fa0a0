import { setTimeout as sleep } from 'node:timers/promises';
import { UnreachableError } from '../../unreachable-error';
import type { ShareApiClient } from './share-api-client';
import { ShareApiError } from './share-api-error';

const MAX_CALL_ATTEMPTS = 6;
const BASE_BACKOFF_MS = 500;
const MAX_BACKOFF_MS = 15_000;
const SERVICE_CHECK_MS = 2000;

/** Waits after a failed attempt to call the share service. Attempts are counted from 1. */
export const pauseAfter = (attempt: number, signal?: AbortSignal): Promise<void> =>
  sleep(Math.random() * Math.min(MAX_BACKOFF_MS, BASE_BACKOFF_MS * 2 ** (attempt - 1)), undefined, { signal });

interface Repetition {
  apiClient: Pick<ShareApiClient, 'getCapabilities'>;
  /** Signal that ends the pauses between calls and the wait for the service, but not a running call. */
  signal?: AbortSignal;
}

/** Waits until the share service gives any answer. Returns whether the service was unavailable. */
async function waitForService({ apiClient, signal }: Repetition): Promise<boolean> {
  for (let isAway = false; ; isAway = true) {
    try {
      await apiClient.getCapabilities();
      return isAway;
    } catch (error) {
      if (error instanceof ShareApiError) return isAway;
    }
    await sleep(SERVICE_CHECK_MS, undefined, { signal });
  }
}

/** Whether a call failed because the share service is too busy or has a temporary fault. */
const isPassingRefusal = (error: unknown) =>
  error instanceof ShareApiError && (error.httpStatus === 429 || error.httpStatus >= 500);

/**
 * Repeats a call to the share service after a temporary failure. After a lost connection, it waits until the service
 * answers again.
 */
export async function repeatAttempt<Result>(
  attempt: () => Promise<Result>,
  mayPass: (error: unknown) => boolean,
  maxAttempts: number,
  repetition: Repetition,
): Promise<Result> {
  for (let count = 1; ; ) {
    repetition.signal?.throwIfAborted();
    try {
      return await attempt();
    } catch (error) {
      if (repetition.signal?.aborted || !(mayPass(error) || isPassingRefusal(error))) throw error;
      if (!(error instanceof ShareApiError) && (await waitForService(repetition))) continue;
      if (count === maxAttempts) throw error;
      await pauseAfter(count++, repetition.signal);
    }
  }
}

/**
 * Calls the share service, and repeats the call if necessary. Only for calls that the service answers the same way when
 * repeated.
 */
export const repeatCall = <Result>(call: () => Promise<Result>, repetition: Repetition): Promise<Result> =>
  repeatAttempt(call, (error) => error instanceof UnreachableError, MAX_CALL_ATTEMPTS, repetition);
