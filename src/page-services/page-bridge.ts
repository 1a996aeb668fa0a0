import type { PageBridge } from '#contracts/page-bridge';

declare global {
  /** Set by the window's bridge script. Missing if the page is open in an ordinary browser. */
  var pageBridge: PageBridge | undefined;
}

export const hasPageBridge = (): boolean => globalThis.pageBridge !== undefined;

export function getPageBridge(): PageBridge {
  if (!globalThis.pageBridge) throw new Error('This page has no page bridge: open it in a window of the application.');
  return globalThis.pageBridge;
}

/**
 * Returns the available methods of the bridge, for code that also runs in pages without some of them: the bridges of
 * sign-in, onboarding and exports have only a few, and an ordinary browser has none.
 */
export const offeredBridge = (): Partial<PageBridge> => globalThis.pageBridge ?? {};
