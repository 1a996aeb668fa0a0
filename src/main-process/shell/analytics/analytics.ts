import type { AnalyticsExceptionPayload } from '#contracts/application/diagnostics';
import { appState } from '../../app-state';
import { platform } from '../../platform';
import { services } from '../../services';
import { type AnalyticsClient, openAnalyticsClient } from './analytics-client';
import { readAnalyticsSettings } from './analytics-settings';

const SHUTDOWN_TIMEOUT_MS = 2000;

let client: Promise<AnalyticsClient> | null = null;
let isEnabled = false;

/** Creates the analytics client, unless it exists or no project is configured. */
function initAnalytics(): void {
  if (client) return;
  const settings = readAnalyticsSettings();
  if (settings) client = openAnalyticsClient(settings.projectKey, settings.serviceUrl);
}

/** Turns analytics on or off. Events are dropped while it is off. */
export function setAnalyticsEnabled(enabled: boolean): void {
  isEnabled = enabled;
}

/**
 * Starts analytics according to the user's preferences. Call this whenever the signed-in application starts, and after
 * a cancelled quit.
 */
export function initializeAnalyticsForVerifiedSession(): void {
  services.account.requireVerifiedActiveSession();
  initAnalytics();
  setAnalyticsEnabled(appState.preferences.analyticsEnabled);
}

/** Reports an event. `personProperties` are stored in the user's profile. */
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

/** Reports an error of a page. The payload must already be redacted. */
export function captureAnalyticsException(
  distinctId: string,
  { source, name, message, stack, componentStack }: AnalyticsExceptionPayload,
  appVersion?: string,
): void {
  if (!isEnabled) return;
  const error = new Error(message);
  error.name = name;
  // Replaces the stack, which would otherwise be that of this function.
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

/** Sends all queued events and closes the analytics client. */
export async function shutdownAnalytics(): Promise<void> {
  const closing = client;
  client = null;
  try {
    await (await closing)?.shutdown(SHUTDOWN_TIMEOUT_MS);
  } catch {
    // Ignores that the queued events couldn't be sent, because quitting doesn't wait for them.
  }
}
