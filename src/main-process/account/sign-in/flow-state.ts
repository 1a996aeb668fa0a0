import { randomUUID } from 'node:crypto';

const AUTH_FLOW_STATE_TTL_MS = 10 * 60 * 1000;

let activeAuthFlow: { state: string; expiresAt: number } | null = null;

/** Returns the state that the answer to this sign-in must carry. It replaces that of an earlier one. */
export function armAuthFlowState(): string {
  activeAuthFlow = { state: randomUUID(), expiresAt: Date.now() + AUTH_FLOW_STATE_TTL_MS };
  return activeAuthFlow.state;
}

/** Accepts the armed state once. An answer without a state is refused: any web page could send one. */
export function consumeAuthFlowState(state: string | null): boolean {
  if (activeAuthFlow && Date.now() > activeAuthFlow.expiresAt) activeAuthFlow = null;
  if (activeAuthFlow?.state !== state) return false;
  activeAuthFlow = null;
  return true;
}
