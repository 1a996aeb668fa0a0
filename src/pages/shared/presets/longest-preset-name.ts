/**
 * Limits how long a typed preset name may get, in UTF-16 units.
 */
export const LONGEST_PRESET_NAME = 16;
