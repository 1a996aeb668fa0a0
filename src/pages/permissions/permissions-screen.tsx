/*
 * Draws the permission list and decides which way forward the user gets. The statuses choose
 * between a check mark and an "Allow" button in each row, and together with the pending restart
 * they decide whether "Continue" works and what stands below it. It holds no state, so a row
 * changes only when new statuses arrive through the props.
 */
import { clsx } from 'clsx';
import { Camera, CircleCheck, Mic, MonitorDot, Mouse } from 'lucide-react';
import type { PermissionKey } from '#contracts/capture/permissions';
import { MACOS_PERMISSIONS_DOC_URL, openExternalLink } from '#page-services/window/external-links';
import { AnimatedIn } from '#shared/gate/animated-in.tsx';
import { GateButton } from '#shared/gate/gate-button.tsx';
import { GateHeading } from '#shared/gate/gate-heading.tsx';
import { Button } from '#ui-kit/buttons/button.tsx';
import { areAllGranted, type OnboardingState } from './onboarding';
import styles from './onboarding.module.css';
import { NoticeBadge, OnboardingActions, OnboardingFrame, OnboardingLogo, OnboardingNote } from './onboarding-blocks';

/**
 * Rows in display order. "as const" keeps the keys as literal types, which lets them index the
 * statuses and be passed to onAllow without a cast.
 */
const PERMISSION_ROWS = [
  { key: 'screenRecording', label: 'Screen Recording', Icon: MonitorDot },
  { key: 'accessibility', label: 'Accessibility', Icon: Mouse },
  { key: 'microphone', label: 'Microphone', Icon: Mic },
  { key: 'camera', label: 'Camera', Icon: Camera },
] as const;

interface PermissionRowProps {
  row: (typeof PERMISSION_ROWS)[number];
  isGranted: boolean;
  onAllow: () => void;
}

/**
 * The accessible name includes the permission, because several buttons can read just "Allow".
 * These buttons don't depend on busy, so access can still be requested while another action runs.
 */
const PermissionRow = ({ row: { label, Icon }, isGranted, onAllow }: PermissionRowProps) => (
  <li className={styles.row} data-granted={isGranted}>
    <span className={styles.tile}>
      <Icon size={18} />
    </span>
    {label}
    {isGranted ? (
      <CircleCheck size={20} className={styles.granted} role="img" aria-label="Granted" />
    ) : (
      <Button className={styles.allow} aria-label={`Allow ${label}`} onClick={onAllow}>
        Allow
      </Button>
    )}
  </li>
);

interface PermissionsScreenProps extends Pick<OnboardingState, 'statuses' | 'restartPending' | 'busy'> {
  onAllow: (key: PermissionKey) => void;
  onContinue: () => void;
  onRestart: () => void;
}

export function PermissionsScreen({
  statuses,
  restartPending,
  busy,
  onAllow,
  onContinue,
  onRestart,
}: PermissionsScreenProps) {
  // Covers every entry in statuses, not just the rows above. A permission added there without a
  // row would block "Continue" with nothing to click.
  const allGranted = areAllGranted(statuses);
  // "Continue" needs all permissions, no pending restart and no running action. With the camera
  // denied, it is disabled and the note explains why. With everything granted but a restart
  // pending, it stays disabled and the restart button takes the place of the note. With everything
  // granted and no restart pending, nothing is shown below it.
  return (
    <OnboardingFrame height={630}>
      <OnboardingLogo />
      <AnimatedIn delay={40}>
        <GateHeading
          title="Permissions Required"
          description="Before you start, we need to ask you for a few permissions."
        />
      </AnimatedIn>
      <AnimatedIn delay={90}>
        <ul className={styles.rows}>
          {PERMISSION_ROWS.map((row) => (
            <PermissionRow
              key={row.key}
              row={row}
              isGranted={statuses[row.key] === 'granted'}
              onAllow={() => onAllow(row.key)}
            />
          ))}
        </ul>
        <button type="button" className={styles.link} onClick={() => openExternalLink(MACOS_PERMISSIONS_DOC_URL)}>
          Why does the app need these permissions?
        </button>
      </AnimatedIn>
      <OnboardingActions delay={130}>
        <GateButton primary disabled={!allGranted || restartPending || busy} onClick={onContinue}>
          Continue
        </GateButton>
        {!allGranted && <OnboardingNote>All permissions are required to continue</OnboardingNote>}
        {allGranted && restartPending && (
          <button type="button" className={clsx(styles.note, styles.restart)} disabled={busy} onClick={onRestart}>
            <NoticeBadge />
            <span>
              All set — <u>restart Lumarek</u> to finish
            </span>
          </button>
        )}
      </OnboardingActions>
    </OnboardingFrame>
  );
}
