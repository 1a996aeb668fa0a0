/*
 * Runs the sign-in and holds its state for the panel. The user starts a request, Google or email,
 * and the sign-in is completed later by a code that arrives over the bridge, or at the start by a
 * session that is still held. Both ways lead through `completeSignIn`, which passes the session to
 * the main process and handles one at a time. `settle` ends such an attempt and returns to a state
 * in which the next can begin.
 */
import type { Session } from '@supabase/supabase-js';
import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { isSupabaseConfigured } from '#page-services/account/supabase-client';
import { getPageBridge } from '#page-services/page-bridge';
import { announce } from '#ui-kit/layout/announcer.tsx';
import { useTurnstileToken } from './captcha';
import { exchangeCode, findHeldSession, handOverSession, openGoogleConsent, sendSignInLink } from './sign-in-steps';

const COOLDOWN_SECONDS = 60;
const SIGN_IN_FAILED = 'Sign-in failed. Please try again.';

type View = 'signin' | 'email-sent' | 'locked';
/** Requests that the user can start. The browser may complete the sign-in during each of them. */
type Request = 'openingGoogle' | 'sendingEmail';

/**
 * An error with an empty message also gets the fallback.
 */
const messageOr = (error: unknown, fallback: string) => (error instanceof Error && error.message) || fallback;

function useCooldown(): [seconds: number, start: () => void] {
  const [seconds, setSeconds] = useState(0);
  useEffect(() => {
    if (seconds === 0) return;
    // Sets the next value after a second, and the effect then starts the next timer: 60, 59 and so
    // on down to 0, where none is started.
    const timer = setTimeout(setSeconds, 1000, seconds - 1);
    return () => clearTimeout(timer);
  }, [seconds]);
  return [seconds, () => setSeconds(COOLDOWN_SECONDS)];
}

export type SignIn = ReturnType<typeof useSignIn>;

export function useSignIn() {
  const [view, setView] = useState<View>('signin');
  const [request, setRequest] = useState<Request | null>(null);
  const [exchanging, setExchanging] = useState(false);
  const [errorMessage, setErrorMessage] = useState<string | null>(null);
  const [cooldownSeconds, startCooldown] = useCooldown();
  /** Whether a sign-in is being completed. A ref, because events may arrive before the next render. */
  const isHandling = useRef(false);
  const captcha = useTurnstileToken();

  // Without `nextView` the current view stays, so an error can appear below the notice about the
  // sent email.
  function settle(message: string | null, nextView?: View): void {
    isHandling.current = false;
    setExchanging(false);
    setRequest(null);
    setErrorMessage(message);
    if (nextView) setView(nextView);
  }

  // `getSession` is called inside the `try`, after the check for a running sign-in. A code that is
  // dropped is therefore never exchanged, and a failed exchange ends in the same `catch` as a
  // failed hand-over.
  const completeSignIn = useEffectEvent(async (getSession: () => Session | Promise<Session>, tellsFailure: boolean) => {
    if (isHandling.current) return;
    isHandling.current = true;
    setExchanging(true);
    setErrorMessage(null);
    try {
      const result = await handOverSession(await getSession());
      // Leaves the sign-in marked as running, because the main process now closes the window. No
      // further code is accepted meanwhile.
      if (result.ok) return;
      if (result.reason === 'locked') settle(null, 'locked');
      else settle(result.message || SIGN_IN_FAILED);
    } catch (error) {
      // A held session is tried without the user having asked for it, so its failure is not
      // reported.
      settle(tellsFailure ? messageOr(error, SIGN_IN_FAILED) : null);
    }
  });
  const showNotice = useEffectEvent((notice: string) => settle(notice, 'signin'));

  useEffect(() => {
    const bridge = getPageBridge();
    // Cleared by the cleanup, so that the notice and the held session are ignored if they arrive
    // after the unmount.
    let isOpen = true;
    const subscriptions = [bridge.onAuthNotice((notice) => showNotice(notice))];
    void bridge.authConsumeNotice().then((notice) => isOpen && notice && showNotice(notice));
    if (isSupabaseConfigured()) {
      findHeldSession().then(
        (session) => {
          if (isOpen && session) void completeSignIn(() => session, false);
        },
        () => {},
      );
      subscriptions.push(bridge.onAuthCallbackCode((code) => void completeSignIn(() => exchangeCode(code), true)));
      // Asks for a sign-in code that may have arrived before the subscription.
      bridge.authNotifyReady();
    }
    return () => {
      isOpen = false;
      for (const unsubscribe of subscriptions) unsubscribe();
    };
  }, []);

  // Doesn't touch `exchanging` or `isHandling`, because a code may arrive and be handled while the
  // request is still running.
  async function run(name: Request, fallbackMessage: string, work: () => Promise<void>): Promise<void> {
    setErrorMessage(null);
    setRequest(name);
    try {
      await work();
    } catch (error) {
      setErrorMessage(messageOr(error, fallbackMessage));
    }
    setRequest(null);
  }

  return {
    /** Ref of the element in which the captcha may ask for a click. */
    captchaRef: captcha.mount,
    view,
    request,
    exchanging,
    isBusy: request !== null || exchanging,
    cooldownSeconds,
    errorMessage,
    setErrorMessage,
    continueWithGoogle: () =>
      run('openingGoogle', "Google sign-in isn't available yet. Try email instead.", openGoogleConsent),
    sendLink: (email: string) =>
      run('sendingEmail', 'Could not send the magic link.', async () => {
        // If this fails, the lines below are skipped: the form stays, shows the error, and can be
        // submitted again without a cooldown.
        await sendSignInLink(email, captcha);
        startCooldown();
        setView('email-sent');
        announce(`Check your email. We sent an email to ${email}.`);
      }),
    startOver: () => settle(null, 'signin'),
  };
}
