import { getPageBridge } from '#page-services/page-bridge';

/** A file that has gone leaves its list at the next focus; until then there is nothing to show. */
export function revealInFinder(filePath: string): void {
  getPageBridge()
    .revealPath(filePath)
    .catch(() => {});
}
