/*
 * Cancels derived media jobs without waiting for the outcome, and logs job failures unless their
 * message contains "cancelled".
 */
import { messageOf } from '#contracts/base/message-of';
import { getPageBridge } from '#page-services/page-bridge';

export function cancelDerivedJobs(requestIds: Iterable<string>): void {
  for (const requestId of requestIds)
    getPageBridge()
      .cancelDerivedMediaJob(requestId)
      .catch(() => {});
}

export function warnUnlessCancelled(warning: string, error: unknown): void {
  if (!messageOf(error).includes('cancelled')) console.warn(warning, error);
}
