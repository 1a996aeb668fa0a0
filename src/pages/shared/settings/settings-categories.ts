/**
 * Defines the settings categories, their display order and the type of their ids.
 */
export const APP_SETTINGS_CATEGORIES = [
  { id: 'general', label: 'General' },
  { id: 'recorder', label: 'Recorder' },
  { id: 'capture', label: 'Capture' },
  { id: 'export', label: 'Export' },
  { id: 'shortcuts', label: 'Shortcuts' },
] as const;

const EXPERIMENTAL = { id: 'experimental', label: 'Experimental' } as const;

export const getSettingsCategories = (includeExperimental: boolean) =>
  includeExperimental ? [...APP_SETTINGS_CATEGORIES, EXPERIMENTAL] : [...APP_SETTINGS_CATEGORIES];

/**
 * Covers both branches of the function, so "experimental" is a valid id even when that category is
 * not listed.
 */
export type SettingsCategoryId = ReturnType<typeof getSettingsCategories>[number]['id'];
