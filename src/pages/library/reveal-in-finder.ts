import { getPageBridge } from '#page-services/page-bridge';

/**
 * Shows a file in the Finder. Ignores missing files, which are removed from the list when the window gets the focus.
 */
export function revealInFinder(filePath: string): void {
  getPageBridge()
    .revealPath(filePath)
    .catch(() => {});
}
