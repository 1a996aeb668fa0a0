/*
 * The three screens that lead from the offer of Command shortcuts to freeing the keys in the
 * system settings. The first two move on by a click. The last has no button for that, because
 * Onboarding polls the system shortcuts and changes the step once none is left. All of them get
 * their state and handlers through props.
 */
import { clsx } from 'clsx';
import { Check } from 'lucide-react';
import { AnimatedIn } from '#shared/gate/animated-in.tsx';
import { GateButton } from '#shared/gate/gate-button.tsx';
import { GateHeading } from '#shared/gate/gate-heading.tsx';
import styles from './onboarding.module.css';
import { OnboardingActions, OnboardingFrame, OnboardingLogo, OnboardingNote } from './onboarding-blocks';
import { ShortcutKeysIllustration } from './shortcut-keys-illustration';

/**
 * The fixed width and height reserve the space before the image has loaded, so the layout doesn't
 * jump.
 */
const SettingsPicture = ({ src, alt }: { src: string; alt: string }) => (
  <AnimatedIn delay={90}>
    <img className={styles.picture} src={src} alt={alt} width={287} height={192} draggable={false} />
  </AnimatedIn>
);

/**
 * Both buttons are disabled while busy, as either choice waits for an answer from the main process
 * before the step changes.
 */
export function ShortcutChoiceStep(props: { busy: boolean; onDismiss: () => void; onContinue: () => void }) {
  const description = (
    <>
      Swap <strong>⌥ Option</strong> for <strong>⌘ Command</strong>,<br />
      and launch Lumarek automatically
      <br />
      when your Mac starts.
    </>
  );
  return (
    <OnboardingFrame>
      <OnboardingLogo />
      <AnimatedIn delay={40}>
        <GateHeading title="Make shortcuts" mutedTitle="feel natural" description={description} />
      </AnimatedIn>
      <AnimatedIn delay={110}>
        <ShortcutKeysIllustration />
      </AnimatedIn>
      <OnboardingActions delay={180}>
        <div className={styles.buttons}>
          <GateButton disabled={props.busy} onClick={props.onDismiss}>
            Not now
          </GateButton>
          <GateButton primary disabled={props.busy} onClick={props.onContinue}>
            Continue
          </GateButton>
        </div>
        <OnboardingNote>You can change this anytime in Settings.</OnboardingNote>
      </OnboardingActions>
    </OnboardingFrame>
  );
}

export function OpenKeyboardSettingsStep(props: { busy: boolean; onOpenSettings: () => void; onBack: () => void }) {
  const description = (
    <>
      Click below to open Settings,
      <br />
      then select <strong>Keyboard Shortcuts…</strong>
    </>
  );
  // Going back and opening the settings change the step without checking busy in Onboarding, so
  // disabling the buttons here is what holds them back during a running action.
  return (
    <OnboardingFrame back={{ disabled: props.busy, onClick: props.onBack }}>
      <AnimatedIn>
        <GateHeading title="Open Keyboard" mutedTitle="Shortcuts" description={description} />
      </AnimatedIn>
      <SettingsPicture
        src="/shortcut-onboarding-open-settings.png"
        alt="macOS Keyboard settings with the Keyboard Shortcuts button highlighted"
      />
      <OnboardingActions delay={160}>
        <GateButton primary disabled={props.busy} onClick={props.onOpenSettings}>
          Open Keyboard Settings
        </GateButton>
      </OnboardingActions>
    </OnboardingFrame>
  );
}

/**
 * The status role lets screen readers announce the change from waiting to continuing without
 * moving the focus.
 */
const ConflictWaitIndicator = ({ ready }: { ready: boolean }) => (
  <p role="status" className={styles.waiting}>
    {ready ? <Check size={16} /> : <span className={clsx('lumarek-onboarding-pulse-dot', styles.pulse)} />}
    {ready ? 'Continuing…' : 'Waiting for you…'}
  </p>
);

export function FreeShortcutsStep(props: { blocked: string[] | null; busy: boolean; onBack: () => void }) {
  // Null means not checked yet and counts as waiting: null gives undefined, which isn't 0. A list
  // with one shortcut also waits, and only an empty list is ready.
  const ready = props.blocked?.length === 0;
  const description = (
    <>
      Select <strong>Screenshots</strong> on the left,
      <br />
      then turn off every checkbox below.
    </>
  );
  // Back is also disabled when ready, since completion follows at once and would move to the
  // summary even after a step back. If completion is refused with a new list of blocked shortcuts,
  // ready turns false and Back works again.
  return (
    <OnboardingFrame back={{ disabled: props.busy || ready, onClick: props.onBack }}>
      <AnimatedIn>
        <GateHeading title="Free up your" mutedTitle="Command shortcuts" description={description} />
      </AnimatedIn>
      <SettingsPicture src="/shortcut-onboarding-macos.png" alt="macOS Keyboard Shortcuts with Screenshots selected" />
      <OnboardingActions delay={160}>
        <ConflictWaitIndicator ready={ready} />
        <OnboardingNote>You can turn these back on anytime.</OnboardingNote>
      </OnboardingActions>
    </OnboardingFrame>
  );
}
