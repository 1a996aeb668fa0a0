/** Names of the files in the assets folder of a project. */
import { mimeToExt } from '#page-services/media/mime-to-ext';

const leavesFolder = /\.\.|[/\\]|^[A-Za-z]:/;

/** Whether a value from a project file names a file directly in the assets folder. */
export function isProjectAssetFilename(value: unknown): value is string {
  const name = typeof value === 'string' ? value.trim() : '';
  if (!name || /^(blob|data):/.test(name) || leavesFolder.test(name)) return false;
  try {
    return !leavesFolder.test(decodeURIComponent(name));
  } catch {
    return false;
  }
}

export function getAssetPath(projectDir: string, name: unknown): string {
  if (!isProjectAssetFilename(name))
    throw new Error('project asset filename must be a single bundle-relative file name.');
  return `${projectDir}/assets/${name}`;
}

/** Returns the name of a project, which is the name that the user has given its folder. */
export const nameOfBundle = (projectDir: string): string => projectDir.replace(/^.*\//, '').replace(/\.lumarek$/i, '');

/** Returns the project folder that contains an asset, or null for other files. */
export const findBundleOfAsset = (filePath: string): string | null =>
  /^(.*\.lumarek)[/\\]assets[/\\][^/\\]+$/is.exec(filePath)?.[1] ?? null;

export const extensionOf = (filePath: string, usualExtension: string): string =>
  /\.([A-Za-z0-9]+)$/.exec(filePath)?.[1] ?? usualExtension;

/** Returns the file extension for an image in a data URL. The type "svg+xml" has the extension "svg". */
export const dataUrlExt = (dataUrl: string): string =>
  mimeToExt(/^data:([^;,]+)/.exec(dataUrl)?.[1] ?? 'image/png').split('+')[0]!;

export const cardBackgroundKey = (cardId: string) => `${cardId}_bg`;
export const cardLayerKey = (cardId: string, layerId: string) => `${cardId}_layer_${layerId}`;
