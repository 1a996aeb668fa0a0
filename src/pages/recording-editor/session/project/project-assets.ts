/** The names of the files in a project bundle's assets folder. */
import { mimeToExt } from '#page-services/media/mime-to-ext';

const leadsElsewhere = /\.\.|[/\\]|^[A-Za-z]:/;

/** Whether a text from a project file names a file in the assets folder, and nothing outside it. */
export function isProjectAssetFilename(value: unknown): value is string {
  const name = typeof value === 'string' ? value.trim() : '';
  if (!name || /^(blob|data):/.test(name) || leadsElsewhere.test(name)) return false;
  try {
    return !leadsElsewhere.test(decodeURIComponent(name));
  } catch {
    return false;
  }
}

export function getAssetPath(projectDir: string, name: unknown): string {
  if (!isProjectAssetFilename(name))
    throw new Error('project asset filename must be a single bundle-relative file name.');
  return `${projectDir}/assets/${name}`;
}

/** A project is called what the user has called its folder, in a save dialog or in the Finder. */
export const nameOfBundle = (projectDir: string): string => projectDir.replace(/^.*\//, '').replace(/\.lumarek$/i, '');

/** Null for a file that is no asset of a bundle. */
export const findBundleOfAsset = (filePath: string): string | null =>
  /^(.*\.lumarek)[/\\]assets[/\\][^/\\]+$/is.exec(filePath)?.[1] ?? null;

export const extensionOf = (filePath: string, usualExtension: string): string =>
  /\.([A-Za-z0-9]+)$/.exec(filePath)?.[1] ?? usualExtension;

/** A picture of a kind such as "svg+xml" is served by its extension, which ends before the plus. */
export const dataUrlExt = (dataUrl: string): string =>
  mimeToExt(/^data:([^;,]+)/.exec(dataUrl)?.[1] ?? 'image/png').split('+')[0]!;

export const cardBackgroundKey = (cardId: string) => `${cardId}_bg`;
export const cardLayerKey = (cardId: string, layerId: string) => `${cardId}_layer_${layerId}`;
