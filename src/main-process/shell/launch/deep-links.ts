import path from 'node:path';
import { app } from 'electron';
import { services } from '../../services';
import { openLumarekApp } from './activation';

const AUTH_PROTOCOL = 'lumarek';

/** Registers the application for `lumarek:` links. */
export function registerLinkScheme(): void {
  if (!process.defaultApp) {
    app.setAsDefaultProtocolClient(AUTH_PROTOCOL);
    return;
  }
  // Registers the script's path, too, because in development, the program is Electron itself.
  const script = process.argv[1];
  if (script) app.setAsDefaultProtocolClient(AUTH_PROTOCOL, process.execPath, [path.resolve(script)]);
}

export const findDeepLink = (programArguments: readonly string[]): string | undefined =>
  programArguments.find((argument) => argument.startsWith(`${AUTH_PROTOCOL}://`));

/** Handles a link: `lumarek://open` opens the application, and any link with a code completes a sign-in. */
export function handleLumarekDeepLink(link: string): void {
  let url: URL;
  try {
    url = new URL(link);
  } catch (error) {
    console.error('[auth] failed to parse deep link:', error);
    return;
  }
  if (url.protocol !== `${AUTH_PROTOCOL}:`) return;
  if (url.host === 'open' && (url.pathname === '' || url.pathname === '/')) {
    openLumarekApp();
    return;
  }
  const code = url.searchParams.get('code');
  if (!code) return;
  if (services.signIn.consumeAuthFlowState(url.searchParams.get('state'))) services.signIn.forwardAuthCode(code);
  else console.warn('[auth] rejected deep link with missing/invalid state');
}
