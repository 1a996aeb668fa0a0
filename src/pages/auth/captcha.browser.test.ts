/*
 * Drives the captcha with a fake Turnstile object and fake timers. The fake's render keeps the
 * options it is given, so that tests can fire the widget's callbacks by hand, and its methods log
 * their calls in order. A token reaches only requests that are already waiting, so each test asks
 * for one before it fires the callback.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { Captcha, type TurnstileOptions } from './captcha';

let widget: TurnstileOptions;
let calls: string[];
let captcha: Captcha;
let container: HTMLElement;
let unmount: () => void;

const record = (name: string) => () => void calls.push(name);
/**
 * Advances no time but lets pending promises settle. Mounting renders the widget in a promise
 * callback, even if the script is already there.
 */
const untilRendered = () => vi.advanceTimersByTimeAsync(0);

beforeEach(() => {
  vi.useFakeTimers();
  calls = [];
  globalThis.turnstile = {
    render(_container, options) {
      widget = options;
      calls.push('render');
      return 'widget';
    },
    execute: record('execute'),
    reset: record('reset'),
    remove: record('remove'),
  };
  captcha = new Captcha('site key');
  container = document.createElement('div');
});
afterEach(() => {
  // Some tests have unmounted already. A second call does no harm, as it finds no waiting request
  // and no widget.
  unmount();
  vi.useRealTimers();
  vi.restoreAllMocks();
});

test('a request that comes before the widget is served once it is there, and the next needs a new challenge', async () => {
  unmount = captcha.mount(container);
  const early = [captcha.getToken(), captcha.getToken()];
  await untilRendered();
  // Two requests lead to one challenge, because the widget starts it once for all that are
  // waiting.
  expect(calls).toEqual(['render', 'reset', 'execute']);
  widget.callback('first');
  expect(await Promise.all(early)).toEqual(['first', 'first']);

  const later = captcha.getToken();
  // No waiting is needed here: getToken runs synchronously up to its first await, which comes
  // after the challenge has started.
  expect(calls.slice(3)).toEqual(['reset', 'execute']);
  widget['expired-callback']();
  widget.callback('second');
  expect(await later).toBe('second');
});

// The events are wrapped in functions because widget and unmount are assigned only when the test
// runs.
test.each<[string, () => unknown]>([
  ['Verification failed (600010). Please try again.', () => widget['error-callback']('600010')],
  ['Verification failed. Please try again.', () => widget['error-callback']()],
  ['Verification is not supported in this browser environment.', () => widget['unsupported-callback']()],
  ['Verification is taking longer than expected. Please try again.', () => vi.advanceTimersByTime(8000)],
  ['Verification was cancelled.', () => unmount()],
])('%s', async (message, happen) => {
  unmount = captcha.mount(container);
  await untilRendered();
  const token = captcha.getToken();
  happen();
  await expect(token).rejects.toThrow(message);
});

test('a captcha that asks for a click is shown and gets more time, but not for ever', async () => {
  unmount = captcha.mount(container);
  await untilRendered();
  const isShown = () => container.hasAttribute('data-shown');
  const solved = captcha.getToken();
  vi.advanceTimersByTime(7000);
  widget['before-interactive-callback']();
  // Together 57 seconds, far past the normal limit of 8. The request survives because the callback
  // before this restarted the limit with 60 seconds.
  vi.advanceTimersByTime(50_000);
  expect(isShown()).toBe(true);
  widget['after-interactive-callback']();
  expect(isShown()).toBe(false);
  // The normal 8 seconds began again after the click, so 7 more still fit.
  vi.advanceTimersByTime(7000);
  widget.callback('clicked');
  expect(await solved).toBe('clicked');

  const ignored = captcha.getToken();
  widget['before-interactive-callback']();
  vi.advanceTimersByTime(60_000);
  await expect(ignored).rejects.toThrow('Verification is taking longer than expected.');
  expect(isShown()).toBe(false);
  // The request has left the waiting set, so a late callback must not show the box again.
  widget['before-interactive-callback']();
  expect(isShown()).toBe(false);
});

test('a panel that closes before the script has loaded gets no widget', async () => {
  unmount = captcha.mount(container);
  // Clears the container before the script's promise continues, which stops the rendering.
  unmount();
  await untilRendered();
  expect(calls).toEqual([]);
});

test('a script that could not be loaded is asked for again with the next request', async () => {
  const vendor = globalThis.turnstile;
  globalThis.turnstile = undefined;
  const scripts: HTMLScriptElement[] = [];
  // Collects the script elements without adding them to the page, so nothing is loaded and the
  // test decides how each one ends.
  vi.spyOn(document.head, 'append').mockImplementation((script) => void scripts.push(script as HTMLScriptElement));
  unmount = captcha.mount(container);
  // A failure clears the shared promise, so the next request creates a second script element.
  scripts[0]!.onerror!('');
  await untilRendered();

  const token = captcha.getToken();
  globalThis.turnstile = vendor;
  scripts[1]!.onload!(new Event('load'));
  await untilRendered();
  widget.callback('late');
  expect(await token).toBe('late');
});
