/*
 * Provides the building blocks that the onboarding screens share: a frame with an optional Back
 * button, the logo, a note with a badge and a row of actions. They hold no state and take their
 * content and handlers from the screen that uses them.
 */
import { ArrowLeft } from 'lucide-react';
import type { ReactNode } from 'react';
import { AnimatedIn } from '#shared/gate/animated-in.tsx';
import { GateFrame } from '#shared/gate/gate-window.tsx';
import { LumarekLogo } from '#ui-kit/icons/lumarek-logo.tsx';
import styles from './onboarding.module.css';

interface OnboardingFrameProps {
  height?: number;
  /**
   * Spread onto the button as it is, so any field added here becomes an attribute of that button.
   * Without this object no Back button appears.
   */
  back?: { disabled: boolean; onClick: () => void };
  children: ReactNode;
}

/**
 * The default height equals that of the loading frame in the entry loader, so going from there to
 * a screen of default height doesn't change the size.
 */
export const OnboardingFrame = ({ height = 650, back, children }: OnboardingFrameProps) => (
  <GateFrame height={height}>
    <div className={styles.column}>{children}</div>
    {back && (
      <button type="button" className={styles.back} {...back}>
        <ArrowLeft size={14} />
        Back
      </button>
    )}
  </GateFrame>
);

export const OnboardingLogo = () => (
  <AnimatedIn>
    <LumarekLogo size={44} />
  </AnimatedIn>
);

/**
 * The exclamation mark is decoration and hidden from screen readers, so the text beside it must
 * carry the meaning.
 */
export const NoticeBadge = () => (
  <span className={styles.badge} aria-hidden>
    !
  </span>
);

export const OnboardingNote = ({ children }: { children: ReactNode }) => (
  <p className={styles.note}>
    <NoticeBadge />
    {children}
  </p>
);

/** Buttons at the end of a screen, below a divider. */
export const OnboardingActions = ({ delay, children }: { delay: number; children: ReactNode }) => (
  <AnimatedIn delay={delay} className={styles.actions}>
    <hr className={styles.divider} />
    {children}
  </AnimatedIn>
);
