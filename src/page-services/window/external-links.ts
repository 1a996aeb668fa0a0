import { offeredBridge } from '../page-bridge';

/**
 * Address of the product's website. Without a setting, links lead to an address that doesn't exist, and not to somebody
 * else's site.
 */
export const LUMAREK_WEBSITE_URL: string = import.meta.env.VITE_LUMAREK_WEBSITE_URL ?? 'https://lumarek.example';

export const PRIVACY_POLICY_URL = `${LUMAREK_WEBSITE_URL}/legal/privacy-policy`;
export const TERMS_OF_SERVICE_URL = `${LUMAREK_WEBSITE_URL}/legal/terms-of-service`;
export const FEEDBACK_URL = `${LUMAREK_WEBSITE_URL}/feedback`;
export const UPDATE_NOTES_URL = `${LUMAREK_WEBSITE_URL}/updates`;
export const CONTACT_URL = `${LUMAREK_WEBSITE_URL}/contact`;
export const MACOS_PERMISSIONS_DOC_URL = `${LUMAREK_WEBSITE_URL}/documentation/why-lumarek-needs-macos-permissions`;

/** Opens a page in the person's browser. Errors are ignored. */
export function openExternalLink(address: string): void {
  offeredBridge()
    .openExternalLink?.(address)
    .catch(() => {});
}

/** Opens a shared video's page in the person's browser and signs the person in there. */
export function openShareInBrowser(address: string): void {
  offeredBridge()
    .openShareInBrowser?.(address)
    .catch(() => {});
}
