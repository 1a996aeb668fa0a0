import { randomUUID } from 'node:crypto';

const AUTH_FLOW_STATE_TTL_MS = 10 * 60 * 1000;

let activeAuthFlow: { state: string; expiresAt: number } | null = null;

/**
 * Creates the `state` value that the redirect at the end of this sign-in must contain. Earlier values become invalid.
 */
export function armAuthFlowState(): string {
  activeAuthFlow = { state: randomUUID(), expiresAt: Date.now() + AUTH_FLOW_STATE_TTL_MS };
  return activeAuthFlow.state;
}

/**
 * Whether a redirect contains the expected `state` value, which is valid once. Without this check, any web page could
 * send a redirect.
 */
export function consumeAuthFlowState(state: string | null): boolean {
  if (activeAuthFlow && Date.now() > activeAuthFlow.expiresAt) activeAuthFlow = null;
  if (activeAuthFlow?.state !== state) return false;
  activeAuthFlow = null;
  return true;
}
