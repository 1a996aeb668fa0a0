/*
 * Declares two one-way messages that carry usage events and exceptions from pages to the main
 * process.
 */
import type { AnalyticsExceptionPayload } from '../application/diagnostics';
import { defineIncoming, everyRole, signature } from './define';

/**
 * Values are flat: the compiler rejects nested objects and arrays.
 */
export type AnalyticsProperties = Record<string, string | number | boolean | null>;

/**
 * Windows of every role may send these, but only two bridges offer the methods.
 */
export const analyticsIncoming = defineIncoming({
  'analytics:capture': {
    member: 'trackEvent',
    ...everyRole,
    bridges: ['main', 'permissions'],
    oneWay: true,
    call: signature<(event: string, properties?: AnalyticsProperties) => void>(2),
  },
  'analytics:exception': {
    member: 'trackException',
    ...everyRole,
    bridges: ['main', 'permissions'],
    oneWay: true,
    call: signature<(payload: AnalyticsExceptionPayload) => void>(1),
  },
});
