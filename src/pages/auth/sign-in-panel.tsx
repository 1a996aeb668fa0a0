/*
 * Shows the sign-in as one of three views, chosen by `signIn.view`: the form, the notice that an
 * email was sent, or the notice that access is missing. It owns the sign-in state and the email
 * field, so both outlive a change of view. The element for the captcha and the error message sit
 * outside the views and are available in all of them.
 */
import { AnimatedIn } from '#shared/gate/animated-in.tsx';
import { GateButton } from '#shared/gate/gate-button.tsx';
import { GateHeading } from '#shared/gate/gate-heading.tsx';
import { GateFrame } from '#shared/gate/gate-window.tsx';
import { LumarekLogo } from '#ui-kit/icons/lumarek-logo.tsx';
import { SignInForm } from './sign-in-form';
import styles from './sign-in-panel.module.css';
import { useEmailField } from './use-email-field';
import { useSignIn } from './use-sign-in';

/**
 * While a session is being fetched, the description changes to "Signing you in…" and the way back
 * disappears, so the user can't leave in the middle of it.
 */
function EmailSentView({ address, exchanging, onBack }: { address: string; exchanging: boolean; onBack: () => void }) {
  const sentTo = (
    <>
      We sent an email to:
      <br />
      <strong>{address}</strong>
    </>
  );
  const description = address ? sentTo : 'We sent you an email.';
  return (
    <AnimatedIn>
      <GateHeading title="Check your email" description={exchanging ? 'Signing you in…' : description} />
      {!exchanging && (
        <GateButton className={styles.back} onClick={onBack}>
          Use a different email
        </GateButton>
      )}
    </AnimatedIn>
  );
}

function AccessRequiredView({ onBack }: { onBack: () => void }) {
  return (
    <AnimatedIn>
      <GateHeading
        title="Access required"
        description="Your account is registered, but it does not have permission yet."
      />
      <GateButton className={styles.back} onClick={onBack}>
        Use a different account
      </GateButton>
    </AnimatedIn>
  );
}

export function SignInPanel() {
  const signIn = useSignIn();
  const field = useEmailField();
  // Unlike the way back from the sent email, which keeps the address for correction, this empties
  // the field and its warnings, so that another account can be entered.
  const forgetAccount = () => {
    field.edit('');
    signIn.startOver();
  };
  return (
    <GateFrame height={630}>
      <div className={styles.column}>
        <AnimatedIn className={styles.logo}>
          <LumarekLogo size={44} />
        </AnimatedIn>
        {signIn.view === 'signin' && <SignInForm signIn={signIn} field={field} />}
        {signIn.view === 'email-sent' && (
          <EmailSentView address={field.address} exchanging={signIn.exchanging} onBack={signIn.startOver} />
        )}
        {signIn.view === 'locked' && <AccessRequiredView onBack={forgetAccount} />}
        <div ref={signIn.captchaRef} className={styles.captcha} />
        {signIn.errorMessage && (
          <p role="alert" className={styles.error}>
            {signIn.errorMessage}
          </p>
        )}
      </div>
    </GateFrame>
  );
}
