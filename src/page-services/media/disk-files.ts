import { getPageBridge } from '../page-bridge';

export async function writeTextToFile(filePath: string, text: string): Promise<void> {
  await getPageBridge().writeBinaryFile(filePath, await new Blob([text]).arrayBuffer());
}

/** Keeps bytes as a temporary file, under a name that ends like the given one. Gives its path. */
export const persistTempAsset = (fileName: string, bytes: ArrayBuffer): Promise<string> =>
  getPageBridge().persistTempAsset(fileName, bytes);
