/*
 * Lets pages see a macOS browser when the simulated platform is `darwin`, in the user agent as
 * well as in its structured metadata.
 */
import type { Protocol } from 'devtools-protocol';
import { runtime } from '../../runtime';

const MACOS = {
  system: 'Macintosh; Intel Mac OS X 10_15_7',
  platform: 'MacIntel',
  name: 'macOS',
  version: '15.1.0',
};

/** The user agent that pages see, or null if the browser's own is right. */
export async function pageIdentity(): Promise<Protocol.Emulation.SetUserAgentOverrideRequest | null> {
  if (process.env.LUMAREK_PLATFORM !== 'darwin') return null;
  const { applicationPackage, browser } = runtime();
  const { product } = await browser.version;
  const { productName = 'Electron', version = '0.0.0' } = applicationPackage;
  // Spaces separate the programs in a user agent, so they are removed from the name: "My App" with
  // version 1.2.0 becomes `MyApp/1.2.0`.
  const program = `${productName.replaceAll(' ', '')}/${version} ${product} Electron/${process.versions.electron}`;
  return {
    userAgent: `Mozilla/5.0 (${MACOS.system}) AppleWebKit/537.36 (KHTML, like Gecko) ${program} Safari/537.36`,
    platform: MACOS.platform,
    userAgentMetadata: {
      platform: MACOS.name,
      platformVersion: MACOS.version,
      architecture: 'x86',
      model: '',
      mobile: false,
    },
  };
}
