/*
 * Stores custom URL schemes and their handlers in the runtime's page settings. Schemes have to be
 * registered before lockSchemes is called, whereas handlers can be added later, too.
 */
import type { CustomScheme, Protocol } from 'electron';
import type { RequestHandler } from '../page-server/answer-request';
import { runtime } from '../runtime';

const registeredSchemes: CustomScheme[] = [];
let isLocked = false;

/** Prevents the registration of further URL schemes, since the browser reads them when it starts. */
export function lockSchemes(): void {
  isLocked = true;
}

export const registeredSchemeNames = () => registeredSchemes.map(({ scheme }) => scheme);

type ProtocolPart = Pick<Protocol, 'registerSchemesAsPrivileged' | 'handle'>;

export const protocol = {
  registerSchemesAsPrivileged(schemes: CustomScheme[]): void {
    if (isLocked) throw new Error('protocol.registerSchemesAsPrivileged should be called before app is ready');
    // Replaces the whole list, so a second call drops the schemes of the first.
    registeredSchemes.splice(0, Infinity, ...schemes);
    // Only the first standard scheme serves as the page scheme; without one it is null.
    runtime().pages.pageScheme = schemes.find(({ privileges }) => privileges?.standard)?.scheme ?? null;
    runtime().pages.corsSchemes = schemes
      .filter(({ privileges }) => privileges?.corsEnabled)
      .map(({ scheme }) => scheme);
  },
  handle(scheme: string, handler: RequestHandler): void {
    const { handlers } = runtime().pages;
    // The first handler of a scheme stays in place, and a second one is an error.
    if (handlers.has(scheme)) throw new Error(`Failed to register protocol: ${scheme}`);
    handlers.set(scheme, handler);
  },
} satisfies ProtocolPart;
