import type { EventMessage } from 'posthog-node';

export interface AnalyticsClient {
  capture(distinctId: string, event: string, properties: Record<string, unknown>): void;
  captureException(distinctId: string, error: Error, properties: Record<string, unknown>): void;
  /** Sends what is still queued. */
  shutdown(timeoutMs: number): Promise<void>;
}

/**
 * The library reads the files that a stack trace names and adds the lines around each place. A page chooses what its
 * stack trace says, so those lines can come from any file of the user.
 */
function withoutFileContents(event: EventMessage): EventMessage {
  for (const exception of event.properties?.$exception_list ?? []) {
    for (const frame of exception.stacktrace?.frames ?? []) {
      delete frame.pre_context;
      delete frame.context_line;
      delete frame.post_context;
    }
  }
  return event;
}

export async function openAnalyticsClient(projectKey: string, serviceUrl: string): Promise<AnalyticsClient> {
  // Loaded here, since it would hold up the first window by a tenth of a second.
  const { PostHog } = await import('posthog-node');
  const client = new PostHog(projectKey, { host: serviceUrl, isServer: false, beforeSend: withoutFileContents });
  return {
    capture: (distinctId, event, properties) => client.capture({ distinctId, event, properties }),
    captureException: (distinctId, error, properties) => client.captureException(error, { distinctId, properties }),
    shutdown: (timeoutMs) => client.shutdown(timeoutMs),
  };
}
