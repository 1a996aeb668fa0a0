/** Shortens a path below the person's home folder, as people know it from the terminal. */
export const formatHomeRelativePath = (path: string): string => path.replace(/^\/Users\/[^/]+/, '~');
