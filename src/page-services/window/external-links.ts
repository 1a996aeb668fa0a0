import { offeredBridge } from '../page-bridge';

/** A build names the product's website in the environment; without that, links lead nowhere rather than to a stranger. */
export const LUMAREK_WEBSITE_URL: string = import.meta.env.VITE_LUMAREK_WEBSITE_URL ?? 'https://lumarek.example';

export const PRIVACY_POLICY_URL = `${LUMAREK_WEBSITE_URL}/legal/privacy-policy`;
export const TERMS_OF_SERVICE_URL = `${LUMAREK_WEBSITE_URL}/legal/terms-of-service`;
export const FEEDBACK_URL = `${LUMAREK_WEBSITE_URL}/feedback`;
export const UPDATE_NOTES_URL = `${LUMAREK_WEBSITE_URL}/updates`;
export const CONTACT_URL = `${LUMAREK_WEBSITE_URL}/contact`;
export const MACOS_PERMISSIONS_DOC_URL = `${LUMAREK_WEBSITE_URL}/documentation/why-lumarek-needs-macos-permissions`;

/** Opens a page in the person's browser. A link that can't be opened is no reason to stop what the page is doing. */
export function openExternalLink(address: string): void {
  offeredBridge()
    .openExternalLink?.(address)
    .catch(() => {});
}

/** Opens the page of a share in the person's browser, signed in. */
export function openShareInBrowser(address: string): void {
  offeredBridge()
    .openShareInBrowser?.(address)
    .catch(() => {});
}
