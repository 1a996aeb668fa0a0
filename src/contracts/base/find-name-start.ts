/**
 * Where the last name of a path begins. Only Windows separates folders by backslashes: elsewhere one may stand in a
 * name.
 */
export const findNameStart = (path: string): number => path.lastIndexOf(path.includes('/') ? '/' : '\\') + 1;
