import { randomUUID } from 'node:crypto';
import type { Answer } from './http-service';

/** The captcha vendor's script interface. Each challenge calls the server that sent the script. */
const WIDGET_SCRIPT = `{
  const challenge = new URL('challenge', document.currentScript.src);
  const widgets = new Map();
  window.turnstile = {
    render(_container, options) {
      const id = crypto.randomUUID();
      widgets.set(id, options);
      return id;
    },
    async execute(id) {
      const { token, errorCode } = await (await fetch(challenge, { method: 'POST' })).json();
      if (token) widgets.get(id)?.callback(token);
      if (errorCode) widgets.get(id)?.['error-callback'](errorCode);
    },
    reset() {},
    remove: (id) => void widgets.delete(id),
  };
}`;

/** The captcha service, and the switch that tells the application whether sign-in needs a captcha. */
export class Captcha {
  isRequired = false;
  /** Result of all following captcha challenges. */
  outcome: 'solved' | 'silent' | { errorCode: string } = 'solved';
  private readonly tokens = new Set<unknown>();

  /** Whether a captcha token is valid. Each token is accepted only once. */
  accepts = (token: unknown): boolean => !this.isRequired || this.tokens.delete(token);

  readonly routes: Record<string, () => Answer> = {
    'GET /app/auth-runtime-config.json': () => ({
      status: 200,
      body: { turnstile: this.isRequired ? 'enabled' : 'disabled' },
    }),
    'GET /turnstile/v0/api.js': () => ({
      status: 200,
      body: WIDGET_SCRIPT,
      headers: { 'Content-Type': 'text/javascript' },
    }),
    'POST /turnstile/v0/challenge': () => {
      if (this.outcome !== 'solved') return { status: 200, body: this.outcome === 'silent' ? {} : this.outcome };
      const token = randomUUID();
      this.tokens.add(token);
      return { status: 200, body: { token } };
    },
  };
}
