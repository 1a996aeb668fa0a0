/*
 * Shows the first view of the sign-in: a Google button, an email form with advice about the
 * domain, and the legal links. The state lives in the two objects passed in, `signIn` for requests
 * and the cooldown and `field` for the text and its warnings, so it survives when another view
 * replaces the form. A submit goes through the address check, then the confirmation of warnings,
 * then the request.
 */
import { type FormEvent, useEffect, useRef } from 'react';
import { validateEmailAddress } from '#contracts/account/email-address';
import { openExternalLink, PRIVACY_POLICY_URL, TERMS_OF_SERVICE_URL } from '#page-services/window/external-links';
import { AnimatedIn } from '#shared/gate/animated-in.tsx';
import { GateButton } from '#shared/gate/gate-button.tsx';
import { GateHeading } from '#shared/gate/gate-heading.tsx';
import { GoogleLogo } from './google-logo';
import styles from './sign-in-form.module.css';
import type { EmailField } from './use-email-field';
import type { SignIn } from './use-sign-in';

interface SignInFormProps {
  signIn: SignIn;
  field: EmailField;
}

/**
 * The order of the checks decides which label wins: a running request comes before a pending
 * warning, and that before the cooldown. With 42 seconds left and no warning it reads "Try again
 * in 42s".
 */
function submitLabel({ signIn, field }: SignInFormProps): string {
  if (signIn.request === 'sendingEmail') return 'Sending…';
  if (field.confirmPending) return 'Send anyway';
  return signIn.cooldownSeconds > 0 ? `Try again in ${signIn.cooldownSeconds}s` : 'Send Code';
}

/**
 * A suggested correction takes the place of the missing mail server warning. Clicking it passes
 * the corrected address to `edit`, which also clears the warnings, so this button then disappears.
 */
function DomainAdvice({ field: { domainSuggestion, noMxWarning, edit } }: { field: EmailField }) {
  if (domainSuggestion) {
    return (
      <button type="button" className={styles.advice} onClick={() => edit(domainSuggestion)}>
        Did you mean <u>{domainSuggestion}</u>?
      </button>
    );
  }
  return noMxWarning && <p className={styles.advice}>This domain doesn't appear to accept email — check for typos.</p>;
}

const LegalLink = ({ address, children }: { address: string; children: string }) => (
  <button type="button" className={styles.link} onClick={() => openExternalLink(address)}>
    {children}
  </button>
);

export function SignInForm({ signIn, field }: SignInFormProps) {
  // `address` is the trimmed text, so a field with nothing but spaces can't be submitted.
  const canSubmit = field.address !== '' && signIn.cooldownSeconds === 0 && !signIn.isBusy;
  const input = useRef<HTMLInputElement>(null);
  const isSending = signIn.request === 'sendingEmail';
  // Restores the focus, which the disabled field has lost.
  useEffect(() => (isSending ? () => input.current?.focus() : undefined), [isSending]);
  const submit = (event: FormEvent) => {
    event.preventDefault();
    if (!canSubmit) return;
    const problem = validateEmailAddress(field.address);
    // Also runs when the address is valid: `null` then removes the message of an earlier attempt.
    signIn.setErrorMessage(problem);
    // `confirm` must come after the validation, because it changes state: on a warning it returns
    // false and turns the label into "Send anyway", and the second submit passes.
    if (!problem && field.confirm()) void signIn.sendLink(field.address);
  };

  return (
    <>
      <AnimatedIn delay={40}>
        <GateHeading title="Show it better." mutedTitle="log in or sign up" />
      </AnimatedIn>
      <AnimatedIn delay={90} className={styles.google}>
        <GateButton primary disabled={signIn.isBusy} onClick={signIn.continueWithGoogle}>
          <GoogleLogo />
          {signIn.request === 'openingGoogle' ? 'Opening…' : 'Continue with Google'}
        </GateButton>
      </AnimatedIn>
      <AnimatedIn delay={130} className={styles.or}>
        or
      </AnimatedIn>
      <AnimatedIn delay={160}>
        <form className={styles.form} noValidate onSubmit={submit}>
          <input
            ref={input}
            className={styles.field}
            type="email"
            autoComplete="email"
            aria-label="Email"
            placeholder="Enter your email..."
            disabled={signIn.isBusy}
            value={field.text}
            onChange={({ target }) => field.edit(target.value)}
            onBlur={field.checkDomain}
          />
          <div className={styles.adviceLine} aria-live="polite">
            <DomainAdvice field={field} />
          </div>
          <GateButton type="submit" disabled={!canSubmit}>
            {submitLabel({ signIn, field })}
          </GateButton>
        </form>
      </AnimatedIn>
      <AnimatedIn delay={200} className={styles.legal}>
        By signing up, you agree to our
        <br />
        <LegalLink address={TERMS_OF_SERVICE_URL}>Terms of Service</LegalLink> and{' '}
        <LegalLink address={PRIVACY_POLICY_URL}>Privacy Policy</LegalLink>.
      </AnimatedIn>
    </>
  );
}
