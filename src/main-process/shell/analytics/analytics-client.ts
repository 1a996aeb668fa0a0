import { fetchByRuntime } from '../../call-service';

export interface AnalyticsClient {
  capture(distinctId: string, event: string, properties: Record<string, unknown>): void;
  captureException(distinctId: string, error: Error, properties: Record<string, unknown>): void;
  /** Sends all queued events before the process ends. */
  shutdown(timeoutMs: number): Promise<void>;
}

export async function openAnalyticsClient(projectKey: string, serviceUrl: string): Promise<AnalyticsClient> {
  // Imports the library only here, because loading it would delay the first window. The edge version doesn't send lines
  // of source files.
  const { PostHog } = await import('posthog-node/edge');
  const client = new PostHog(projectKey, { host: serviceUrl, isServer: false, fetch: fetchByRuntime });
  return {
    capture: (distinctId, event, properties) => client.capture({ distinctId, event, properties }),
    captureException: (distinctId, error, properties) => client.captureException(error, { distinctId, properties }),
    shutdown: (timeoutMs) => client.shutdown(timeoutMs),
  };
}
