import { getPageBridge } from '#page-services/page-bridge';

/** Shows a file in the Finder. Ignores missing files, which soon disappear from the list. */
export function revealInFinder(filePath: string): void {
  getPageBridge()
    .revealPath(filePath)
    .catch(() => {});
}
