/**
 * Returns the files that a project's file was copied from by earlier saves, latest first. `originalPaths` maps each
 * copy to its source.
 */
export function listOriginals(originalPaths: ReadonlyMap<string, string>, filePath: string): string[] {
  const originals: string[] = [];
  let original = originalPaths.get(filePath);
  while (original !== undefined && !originals.includes(original)) {
    originals.push(original);
    original = originalPaths.get(original);
  }
  return originals;
}
