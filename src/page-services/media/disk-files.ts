import { getPageBridge } from '../page-bridge';

/** Keeps bytes as a temporary file, under a name that ends like the given one. Gives its path. */
export const persistTempAsset = (fileName: string, bytes: ArrayBuffer): Promise<string> =>
  getPageBridge().persistTempAsset(fileName, bytes);
