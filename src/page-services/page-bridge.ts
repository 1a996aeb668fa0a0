import type { PageBridge } from '#contracts/page-bridge';

declare global {
  /** Published by the window's bridge script; absent in a page that is open outside the application. */
  var pageBridge: PageBridge | undefined;
}

export const hasPageBridge = (): boolean => globalThis.pageBridge !== undefined;

export function getPageBridge(): PageBridge {
  if (!globalThis.pageBridge) throw new Error('This page has no page bridge: open it in a window of the application.');
  return globalThis.pageBridge;
}

/**
 * What the main process offers this page, for code that also runs without some of it: the bridges of sign-in,
 * onboarding and exports lack most members, and an ordinary browser has none.
 */
export const offeredBridge = (): Partial<PageBridge> => globalThis.pageBridge ?? {};
