import { pathToFileURL } from 'node:url';

/** The address under which pages load a local file that they may read. */
export const getLocalFileUrl = (filePath: string): string => `lumarek-${pathToFileURL(filePath).href}`;
