/**
 * Makes asset file names: "my file" with "png" becomes "my-file.png", a blank name "asset.png".
 */
const sanitizeAssetBaseName = (name: string) => name.trim().replace(/[^A-Za-z0-9._-]/g, '-') || 'asset';

export const toAssetFileName = (suggestedBaseName: string, extension: string): string =>
  `${sanitizeAssetBaseName(suggestedBaseName)}.${extension}`;
