import { setTimeout as sleep } from 'node:timers/promises';
import { UnreachableError } from '../../unreachable-error';
import type { ShareApiClient } from './share-api-client';
import { ShareApiError } from './share-api-error';

const MAX_CALL_ATTEMPTS = 6;
const BASE_BACKOFF_MS = 500;
const MAX_BACKOFF_MS = 15_000;
const SERVICE_CHECK_MS = 2000;

/** The pause after a failed attempt, which counts from 1. */
export const pauseAfter = (attempt: number, signal?: AbortSignal): Promise<void> =>
  sleep(Math.random() * Math.min(MAX_BACKOFF_MS, BASE_BACKOFF_MS * 2 ** (attempt - 1)), undefined, { signal });

interface Repetition {
  apiClient: Pick<ShareApiClient, 'getCapabilities'>;
  /** Ends the pauses and the wait for the service, not a call that is under way. */
  signal?: AbortSignal;
}

/** Any answer of the service ends the wait, however long it takes. Tells whether the service was away. */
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

/** The service is too busy, or has a fault that may pass. */
const isPassingRefusal = (error: unknown) =>
  error instanceof ShareApiError && (error.httpStatus === 429 || error.httpStatus >= 500);

/**
 * Makes an attempt again after a failure that may pass. One that fails because the service is away doesn't count: the
 * next one waits until the service answers.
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

/** Only for a call that does no harm when it comes again: the service answers it as it did the first time. */
export const repeatCall = <Result>(call: () => Promise<Result>, repetition: Repetition): Promise<Result> =>
  repeatAttempt(call, (error) => error instanceof UnreachableError, MAX_CALL_ATTEMPTS, repetition);
