/** Numeric values of macOS's named window levels. */
const LEVELS: Record<string, number> = {
  normal: 0,
  floating: 3,
  'torn-off-menu': 3,
  'modal-panel': 8,
  dock: 20,
  'main-menu': 24,
  status: 25,
  'pop-up-menu': 101,
  'screen-saver': 1000,
};

/**
 * Adds the offset to the named level, so "floating" with 1 gives 4.
 */
export function levelNumber(name: string, relativeLevel = 0): number {
  const level = LEVELS[name];
  // Compares with undefined because "normal" is 0, which a plain truth test would refuse.
  if (level === undefined)
    throw new TypeError(`"${name}" is no window level. Use one of ${Object.keys(LEVELS).join(', ')}.`);
  return level + relativeLevel;
}
