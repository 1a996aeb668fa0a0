import path from 'node:path';
import { app } from 'electron';
import { services } from '../../services';
import { openLumarekApp } from './activation';

const AUTH_PROTOCOL = 'lumarek';

/** Makes the system open the application's links with this program. */
export function registerLinkScheme(): void {
  if (!process.defaultApp) {
    app.setAsDefaultProtocolClient(AUTH_PROTOCOL);
    return;
  }
  // Started as the runtime's own program with a script: the system must repeat the script's path.
  const script = process.argv[1];
  if (script) app.setAsDefaultProtocolClient(AUTH_PROTOCOL, process.execPath, [path.resolve(script)]);
}

export const findDeepLink = (programArguments: readonly string[]): string | undefined =>
  programArguments.find((argument) => argument.startsWith(`${AUTH_PROTOCOL}://`));

/** `lumarek://open` asks for the application; any other link that carries a code completes a sign-in. */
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
