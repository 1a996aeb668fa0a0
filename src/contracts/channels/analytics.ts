import { defineIncoming, everyRole, typed } from './define';

export type AnalyticsProperties = Record<string, string | number | boolean | null>;

export const analyticsIncoming = defineIncoming({
  'analytics:capture': {
    member: 'trackEvent',
    roles: everyRole,
    oneWay: true,
    alsoOn: ['permissions'],
    call: typed<(event: string, properties?: AnalyticsProperties) => void>(),
  },
});
