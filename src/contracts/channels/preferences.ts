import type { AppPreferences, GlobalShortcutStyle } from '../preferences';
import { defineIncoming, definePushes, everyRole, typed } from './define';

export const preferencesIncoming = defineIncoming({
  'app-preferences:get': { member: 'getAppPreferences', roles: everyRole, call: typed<() => AppPreferences>() },
  'app-preferences:update': {
    member: 'updateAppPreferences',
    roles: everyRole,
    call: typed<(patch: Partial<AppPreferences>) => AppPreferences>(),
  },
  'app-preferences:set-global-shortcut-style': {
    member: 'setGlobalShortcutStyle',
    roles: everyRole,
    call: typed<(style: GlobalShortcutStyle) => AppPreferences>(),
  },
});

export const preferencesPushes = definePushes({
  'app-preferences:updated': {
    member: 'onAppPreferencesChanged',
    call: typed<(preferences: AppPreferences) => void>(),
  },
});
