/** Shortens a path in the person's home folder to "~/…", as in a terminal. */
export const formatHomeRelativePath = (path: string): string => path.replace(/^\/Users\/[^/]+/, '~');
