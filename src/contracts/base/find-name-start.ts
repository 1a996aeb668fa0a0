/**
 * Returns the index at which the last name in a path starts. A backslash separates folders only on Windows; elsewhere
 * it may be part of a name.
 */
export const findNameStart = (path: string): number => path.lastIndexOf(path.includes('/') ? '/' : '\\') + 1;
