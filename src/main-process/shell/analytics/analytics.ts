import type { AnalyticsExceptionPayload } from '#contracts/application/diagnostics';
import { appState } from '../../app-state';
import { platform } from '../../platform';
import { services } from '../../services';
import { type AnalyticsClient, openAnalyticsClient } from './analytics-client';
import { readAnalyticsSettings } from './analytics-settings';

const SHUTDOWN_TIMEOUT_MS = 2000;

let client: Promise<AnalyticsClient> | null = null;
let isEnabled = false;

/** Opens the way to the analytics service, unless it is open or no project is configured. */
function initAnalytics(): void {
  if (client) return;
  const settings = readAnalyticsSettings();
  if (settings) client = openAnalyticsClient(settings.projectKey, settings.serviceUrl);
}

/** While this is off, events are dropped, not kept for later. */
export function setAnalyticsEnabled(enabled: boolean): void {
  isEnabled = enabled;
}

/** Call it at each start of the signed-in application, and again when a quit was cancelled. */
export function initializeAnalyticsForVerifiedSession(): void {
  services.account.requireVerifiedActiveSession();
  initAnalytics();
  setAnalyticsEnabled(appState.preferences.analyticsEnabled);
}

/** `personProperties` are stored on the user's profile. */
export function captureAnalyticsEvent(
  distinctId: string,
  event: string,
  properties: Record<string, unknown> = {},
  personProperties?: Record<string, unknown>,
): void {
  if (!isEnabled) return;
  const sent = personProperties ? { ...properties, $set: personProperties } : properties;
  client?.then((openClient) => openClient.capture(distinctId, event, sent));
}

/** Sends a page's error to the error tracking. The payload must be redacted already. */
export function captureAnalyticsException(
  distinctId: string,
  { source, name, message, stack, componentStack }: AnalyticsExceptionPayload,
  appVersion?: string,
): void {
  if (!isEnabled) return;
  const error = new Error(message);
  error.name = name;
  // Without one of its own, the error must not carry the stack of this function.
  error.stack = stack ?? `${name}: ${message}`;
  const properties = {
    error_source: source,
    error_handled: source === 'renderer_crash',
    runtime: 'electron-renderer',
    app_platform: platform(),
    app_architecture: process.arch,
    runtime_version: process.versions.electron,
    ...(appVersion !== undefined && { app_version: appVersion }),
    ...(componentStack !== undefined && { component_stack: componentStack }),
  };
  client?.then((openClient) => openClient.captureException(distinctId, error, properties));
}

/** Sends what is still queued and closes the client; `initAnalytics` opens another. */
export async function shutdownAnalytics(): Promise<void> {
  const closing = client;
  client = null;
  try {
    await (await closing)?.shutdown(SHUTDOWN_TIMEOUT_MS);
  } catch {
    // The events are lost; a quit doesn't wait for them.
  }
}
