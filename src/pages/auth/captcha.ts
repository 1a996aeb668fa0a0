import { useState } from 'react';

const SCRIPT_ORIGIN: string = import.meta.env.VITE_TURNSTILE_ORIGIN ?? 'https://challenges.cloudflare.com';
const SITE_KEY: string = import.meta.env.VITE_TURNSTILE_SITE_KEY ?? '';
const TOKEN_LIMIT_MS = 8000;
/** Time limit while the captcha waits for a click. The rest of the panel is disabled until it ends. */
const CLICK_LIMIT_MS = 60_000;

export interface TurnstileOptions {
  sitekey: string;
  execution: 'execute';
  appearance: 'interaction-only';
  theme: 'dark';
  callback(token: string): void;
  'error-callback'(code?: string): void;
  'expired-callback'(): void;
  'unsupported-callback'(): void;
  'before-interactive-callback'(): void;
  'after-interactive-callback'(): void;
}

declare global {
  /** Global object of the Turnstile script. */
  var turnstile:
    | {
        render(container: HTMLElement, options: TurnstileOptions): string;
        execute(widgetId: string): void;
        reset(widgetId: string): void;
        remove(widgetId: string): void;
      }
    | undefined;
}

let scriptLoad: Promise<void> | undefined;

/** Loads the captcha's script once. After a failure, the next call tries again. */
async function loadScript(): Promise<void> {
  if (globalThis.turnstile) return;
  scriptLoad ??= new Promise((resolve, reject) => {
    const src = `${SCRIPT_ORIGIN}/turnstile/v0/api.js?render=explicit`;
    const script = Object.assign(document.createElement('script'), { src, async: true, defer: true });
    script.onload = () => resolve();
    script.onerror = () => {
      scriptLoad = undefined;
      script.remove();
      reject(new Error('Failed to load the Turnstile script.'));
    };
    document.head.append(script);
  });
  return scriptLoad;
}

interface TokenRequest {
  resolve(token: string): void;
  reject(error: Error): void;
}

/** Provides captcha tokens, which the backend requires to send a sign-in link. */
export class Captcha {
  private container: HTMLElement | null = null;
  private widgetId: string | null = null;
  private readonly waiting = new Set<TokenRequest>();
  /** Timer that rejects the waiting requests. */
  private timer: ReturnType<typeof setTimeout> | undefined;

  constructor(private readonly siteKey: string) {}

  /** False for builds without a site key, which don't use a captcha. */
  get isConfigured(): boolean {
    return this.siteKey !== '';
  }

  /** Adds the widget to an element, as a ref callback. Returns a function that removes it. */
  mount = (container: HTMLElement | null): (() => void) => {
    if (!this.isConfigured || !container) return () => {};
    this.container = container;
    this.open();
    return () => {
      this.fail('Verification was cancelled.');
      if (this.widgetId !== null) globalThis.turnstile?.remove(this.widgetId);
      this.widgetId = null;
      this.container = null;
    };
  };

  /** Runs a new challenge and resolves with its token. */
  async getToken(): Promise<string> {
    if (!this.isConfigured) throw new Error("Verification isn't configured (missing Turnstile site key).");
    let request!: TokenRequest;
    const token = new Promise<string>((resolve, reject) => {
      request = { resolve, reject };
    });
    this.waiting.add(request);
    this.restartLimit();
    try {
      if (this.widgetId === null) this.open();
      else this.runChallenge();
      return await token;
    } finally {
      this.waiting.delete(request);
      this.restartLimit();
    }
  }

  reset(): void {
    if (this.widgetId !== null) globalThis.turnstile?.reset(this.widgetId);
  }

  /** Loads the captcha's script and adds its widget. If this fails, requests for a token end after their time limit. */
  private open(): void {
    const render = () => this.container && this.widgetId === null && this.render(this.container);
    loadScript().then(render, () => {});
  }

  private render(container: HTMLElement): void {
    this.widgetId =
      globalThis.turnstile?.render(container, {
        sitekey: this.siteKey,
        execution: 'execute',
        appearance: 'interaction-only',
        theme: 'dark',
        callback: (token) => {
          for (const { resolve } of this.waiting) resolve(token);
        },
        'error-callback': (code) => this.fail(`Verification failed${code ? ` (${code})` : ''}. Please try again.`),
        // Does nothing, because tokens are used immediately and can't expire.
        'expired-callback': () => {},
        'unsupported-callback': () => this.fail('Verification is not supported in this browser environment.'),
        'before-interactive-callback': () => this.restartLimit(true),
        'after-interactive-callback': () => this.restartLimit(),
      }) ?? null;
    if (this.waiting.size > 0) this.runChallenge();
  }

  private runChallenge(): void {
    this.reset();
    if (this.widgetId !== null) globalThis.turnstile?.execute(this.widgetId);
  }

  /** Restarts the time limit of the waiting requests. Shows the captcha's box while it waits for a click. */
  private restartLimit(needsClick = false): void {
    const isAwaited = this.waiting.size > 0;
    this.container?.toggleAttribute('data-shown', needsClick && isAwaited);
    clearTimeout(this.timer);
    if (!isAwaited) return;
    const tooLate = () => this.fail('Verification is taking longer than expected. Please try again.');
    this.timer = setTimeout(tooLate, needsClick ? CLICK_LIMIT_MS : TOKEN_LIMIT_MS);
  }

  private fail(message: string): void {
    for (const { reject } of this.waiting) reject(new Error(message));
  }
}

export function useTurnstileToken(): Captcha {
  const [captcha] = useState(() => new Captcha(SITE_KEY));
  return captcha;
}
