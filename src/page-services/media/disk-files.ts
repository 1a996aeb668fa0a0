import { getPageBridge } from '../page-bridge';

/** Saves the bytes as a temporary file with the given name's extension. Returns its path. */
export const persistTempAsset = (fileName: string, bytes: ArrayBuffer): Promise<string> =>
  getPageBridge().persistTempAsset(fileName, bytes);
