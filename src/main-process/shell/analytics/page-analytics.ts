import { app } from 'electron';
import { type AnalyticsExceptionPayload, EXCEPTION_SOURCES } from '#contracts/application/diagnostics';
import { isOneOf } from '#contracts/base/is-one-of';
import { isJsonObject } from '#contracts/base/json';
import type { AnalyticsProperties } from '#contracts/channels/analytics';
import { services } from '../../services';
import { registerIpcEvent } from '../ipc/register-ipc';
import { captureAnalyticsEvent, captureAnalyticsException } from './analytics';
import { redactExceptionText } from './redact-exception-text';

const ANALYTICS_EVENT_NAME_PATTERN = /^[a-z][a-z0-9_]*$/;
const MAX_EXCEPTION_NAME_LENGTH = 160;
const MAX_EXCEPTION_MESSAGE_LENGTH = 4000;
const MAX_EXCEPTION_STACK_LENGTH = 16_000;
const MAX_COMPONENT_STACK_LENGTH = 8000;

const isValidAnalyticsEventName = (name: string): boolean => ANALYTICS_EVENT_NAME_PATTERN.test(name);

/** Returns the valid entries of a flat record: texts, numbers, booleans and null. */
function sanitizeAnalyticsProperties(value: unknown): AnalyticsProperties {
  if (!isJsonObject(value)) return {};
  const flat = Object.entries(value).filter(
    ([, entry]) => entry === null || ['string', 'number', 'boolean'].includes(typeof entry),
  );
  return Object.fromEntries(flat) as AnalyticsProperties;
}

/** Returns a page's error report without personal data, paths and secrets, or null if it isn't valid. */
function sanitizeAnalyticsException(value: unknown): AnalyticsExceptionPayload | null {
  if (!isJsonObject(value)) return null;
  const { source } = value;
  if (!isOneOf(EXCEPTION_SOURCES, source)) return null;
  const redacted = (text: unknown, maxLength: number) =>
    (typeof text === 'string' && redactExceptionText(text, maxLength)) || undefined;
  const stack = redacted(value.stack, MAX_EXCEPTION_STACK_LENGTH);
  const componentStack = redacted(value.componentStack, MAX_COMPONENT_STACK_LENGTH);
  return {
    source,
    name: redacted(value.name, MAX_EXCEPTION_NAME_LENGTH) ?? 'Error',
    message: redacted(value.message, MAX_EXCEPTION_MESSAGE_LENGTH) ?? 'Unknown error',
    ...(stack !== undefined && { stack }),
    ...(componentStack !== undefined && { componentStack }),
  };
}

/** Handles the two channels that pages use for analytics. */
export function registerAnalyticsChannels(): void {
  registerIpcEvent('analytics:capture', (_event, name, properties) => {
    if (typeof name !== 'string' || !isValidAnalyticsEventName(name)) return;
    if (!services.account.hasVerifiedActiveSession()) return;
    captureAnalyticsEvent(services.account.getVerifiedUserId(), name, sanitizeAnalyticsProperties(properties));
  });
  registerIpcEvent('analytics:exception', (_event, report) => {
    if (!services.account.hasVerifiedActiveSession()) return;
    const payload = sanitizeAnalyticsException(report);
    if (payload) captureAnalyticsException(services.account.getVerifiedUserId(), payload, app.getVersion());
  });
}
