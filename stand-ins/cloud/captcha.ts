/*
 * Simulates a captcha service: it serves the widget script and its click box, hands out tokens and
 * later checks them. The script asks for a challenge and gets a token, an error code, nothing, or
 * the demand for a click, after which it asks once more. A token goes through the application back
 * to `accepts`, which looks it up in the set that `finishChallenge` fills. The public fields steer
 * all this and can be changed between requests.
 */
import { randomUUID } from 'node:crypto';
import type { Answer } from './http-service';

/** The captcha vendor's script interface. Each challenge calls the server that sent the script. */
const WIDGET_SCRIPT = `{
  const address = (name) => new URL(name, document.currentScript.src);
  const [challenge, click, box] = ['challenge', 'click', 'box'].map(address);
  const widgets = new Map();
  const ask = async (url) => (await fetch(url, { method: 'POST' })).json();

  /** Shows a box and waits for a click in it. Like the real one, it is a page of its own. */
  async function waitForClick(widget) {
    const frame = Object.assign(document.createElement('iframe'), { src: box, title: 'Captcha' });
    frame.style.cssText = 'display: block; width: 300px; height: 65px; border: 0';
    widget.container.append(frame);
    await new Promise((resolve) => frame.addEventListener('load', resolve));
    widget['before-interactive-callback']?.();
    await new Promise((resolve) => {
      addEventListener('message', function receive({ source }) {
        if (source !== frame.contentWindow) return;
        removeEventListener('message', receive);
        resolve();
      });
    });
    frame.remove();
    widget['after-interactive-callback']?.();
  }

  window.turnstile = {
    render(container, options) {
      const id = crypto.randomUUID();
      widgets.set(id, { ...options, container });
      return id;
    },
    async execute(id) {
      const widget = widgets.get(id);
      let answer = await ask(challenge);
      if (answer.needsClick) {
        await waitForClick(widget);
        answer = await ask(click);
      }
      if (answer.token) widget.callback(answer.token);
      if (answer.errorCode) widget['error-callback'](answer.errorCode);
    },
    reset: (id) => widgets.get(id)?.container.replaceChildren(),
    remove(id) {
      this.reset(id);
      widgets.delete(id);
    },
  };
}`;

/**
 * The checkbox posts a message to the page around the frame. The widget script recognises it by
 * the window that sent it and ignores its text.
 */
const BOX_PAGE = `<!doctype html><title>Captcha</title>
<style>
  label { position: fixed; inset: 0; display: flex; align-items: center; gap: 12px; padding: 0 16px;
    border: 1px solid #666; background: #232323; color: #fff; font: 14px system-ui, sans-serif; }
</style>
<label><input type="checkbox" onchange="parent.postMessage('clicked', '*')">Verify you are human</label>`;

/** The captcha service, and the switch that tells the application whether sign-in needs a captcha. */
export class Captcha {
  /**
   * While this is false, `accepts` lets everything pass, even a missing token, and leaves the
   * issued tokens untouched.
   */
  isRequired = false;
  /** Whether the following captcha challenges need a click. */
  asksForClick = false;
  /** Result of all following captcha challenges. */
  outcome: 'solved' | 'silent' | { errorCode: string } = 'solved';
  /**
   * Tokens that were issued but not yet accepted. `Set.delete` returns true only for a token that
   * is present, so checking and using it up are a single step.
   */
  private readonly tokens = new Set<unknown>();

  /** Whether a captcha token is valid. Each token is accepted only once. */
  accepts = (token: unknown): boolean => !this.isRequired || this.tokens.delete(token);

  /**
   * The handlers read the fields at each request, so a changed switch takes effect without new
   * routes.
   */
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
    'GET /turnstile/v0/box': () => ({ status: 200, body: BOX_PAGE }),
    'POST /turnstile/v0/challenge': () =>
      this.asksForClick ? { status: 200, body: { needsClick: true } } : this.finishChallenge(),
    'POST /turnstile/v0/click': () => this.finishChallenge(),
  };

  /**
   * Both the challenge without a click and the click itself end here, so `outcome` applies to
   * either.
   */
  private finishChallenge(): Answer {
    // An error is sent as it stands, as in `{ errorCode: 'x' }`, and reaches the widget's error
    // callback. For `silent` the body is empty, and the script calls neither callback.
    if (this.outcome !== 'solved') return { status: 200, body: this.outcome === 'silent' ? {} : this.outcome };
    const token = randomUUID();
    this.tokens.add(token);
    return { status: 200, body: { token } };
  }
}
