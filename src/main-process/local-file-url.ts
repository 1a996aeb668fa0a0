import { pathToFileURL } from 'node:url';

/** Returns the URL under which pages can load a local file that they have access to. */
export const getLocalFileUrl = (filePath: string): string => `lumarek-${pathToFileURL(filePath).href}`;
