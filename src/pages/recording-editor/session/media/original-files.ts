/**
 * The files from which saves have copied a project's file, one from the next, the latest first. `originalPaths` has the
 * source of each copy.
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
