/*
 * Final screen, which lists the shortcuts with the modifier key that the user ended up with. The
 * rows come from one list of names, whose positions supply both the digit on the last key and the
 * moment a row appears. The button hands over to Onboarding, which either closes the window or
 * returns to the permissions.
 */
import type { GlobalShortcutStyle } from '#contracts/application/preferences';
import { AnimatedIn } from '#shared/gate/animated-in.tsx';
import { GateButton } from '#shared/gate/gate-button.tsx';
import { GateHeading } from '#shared/gate/gate-heading.tsx';
import { OnboardingFrame, OnboardingLogo } from './onboarding-blocks';
import styles from './shortcut-keys.module.css';

/** Names of the shortcuts, in the order of their digits. */
const ONBOARDING_SHORTCUTS = ['Recording Dock', 'Capture Dock', 'Quick-display shot', 'Quick-area shot', 'Picker Dock'];

/**
 * Staggers the rows: 110 for the first, 155 for the second, 290 for the fifth. The button uses the
 * index after the last row, 335, and so follows them.
 */
const delayOfRow = (index: number) => 110 + 45 * index;

const KeyCap = ({ glyph, caption }: { glyph: string | number; caption?: string }) => (
  <kbd className={styles.key}>
    {glyph}
    {caption && <small className={styles.caption}>{caption}</small>}
  </kbd>
);

/**
 * Digits are index + 1, so reordering the names changes the keys shown for them.
 */
export function ShortcutSummaryStep(props: { style: GlobalShortcutStyle; busy: boolean; onFinish: () => void }) {
  return (
    <OnboardingFrame>
      <OnboardingLogo />
      <AnimatedIn delay={40}>
        <GateHeading
          title="You're all set!"
          description="Get familiar with these - they're your fastest way around Lumarek."
        />
      </AnimatedIn>
      <AnimatedIn delay={70} className={styles.card}>
        <AnimatedIn delay={90} className={styles.pill} />
        {ONBOARDING_SHORTCUTS.map((label, index) => (
          <AnimatedIn key={label} delay={delayOfRow(index)} className={styles.row}>
            <span className={styles.label}>{label}</span>
            {props.style === 'command' ? <KeyCap glyph="⌘" caption="Cmd" /> : <KeyCap glyph="⌥" caption="Option" />}
            <KeyCap glyph="⇧" caption="Shift" />
            <KeyCap glyph={index + 1} />
          </AnimatedIn>
        ))}
      </AnimatedIn>
      <AnimatedIn delay={delayOfRow(ONBOARDING_SHORTCUTS.length)} className={styles.finish}>
        <GateButton primary disabled={props.busy} onClick={props.onFinish}>
          Start using Lumarek
        </GateButton>
      </AnimatedIn>
    </OnboardingFrame>
  );
}
