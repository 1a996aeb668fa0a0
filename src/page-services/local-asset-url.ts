/** The address under which a page loads a local file. */
export function toLocalAssetUrl(filePath: string): string {
  return `lumarek-file://${encodeURI(filePath).replaceAll('#', '%23').replaceAll('?', '%3F')}`;
}
