import { randomUUID } from 'node:crypto';

const AUTH_FLOW_STATE_TTL_MS = 10 * 60 * 1000;

let activeAuthFlow: { state: string; expiresAt: number } | null = null;

/** Creates the state that the answer to this sign-in must contain. Earlier states become invalid. */
export function armAuthFlowState(): string {
  activeAuthFlow = { state: randomUUID(), expiresAt: Date.now() + AUTH_FLOW_STATE_TTL_MS };
  return activeAuthFlow.state;
}

/**
 * Whether the state is the expected one. Each state is valid once. Answers without a state are refused, since any web
 * page could send one.
 */
export function consumeAuthFlowState(state: string | null): boolean {
  if (activeAuthFlow && Date.now() > activeAuthFlow.expiresAt) activeAuthFlow = null;
  if (activeAuthFlow?.state !== state) return false;
  activeAuthFlow = null;
  return true;
}
