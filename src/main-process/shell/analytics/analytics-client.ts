import { fetchByRuntime } from '../../call-service';

export interface AnalyticsClient {
  capture(distinctId: string, event: string, properties: Record<string, unknown>): void;
  captureException(distinctId: string, error: Error, properties: Record<string, unknown>): void;
  /** Sends what is still queued. */
  shutdown(timeoutMs: number): Promise<void>;
}

export async function openAnalyticsClient(projectKey: string, serviceUrl: string): Promise<AnalyticsClient> {
  // Imported late, because it would delay the first window by a tenth of a second. Not the library's main module: that
  // one reads the files which a stack trace names and sends the lines around each place, and a page could name any
  // file.
  const { PostHog } = await import('posthog-node/edge');
  const client = new PostHog(projectKey, { host: serviceUrl, isServer: false, fetch: fetchByRuntime });
  return {
    capture: (distinctId, event, properties) => client.capture({ distinctId, event, properties }),
    captureException: (distinctId, error, properties) => client.captureException(error, { distinctId, properties }),
    shutdown: (timeoutMs) => client.shutdown(timeoutMs),
  };
}
