/**
 * Index at which a path's last name starts. A backslash separates folders only on Windows; elsewhere it may be part of
 * a name.
 */
export const findNameStart = (path: string): number => path.lastIndexOf(path.includes('/') ? '/' : '\\') + 1;
