import { type Ref, type RefObject, useRef, useState } from 'react';
import type { DockIntent } from '#contracts/capture/dock';
import { DockButton } from './dock-button';
import { CaptureIcon, RecordIcon, StopIcon } from './icons/dock-icons';
import styles from './primary-button.module.css';
import type { DockView } from './record-capture-dock-shell';
import { useMeasuredWidth } from './use-measured-width';

const intentNames: Record<DockIntent, string> = { record: 'Record', capture: 'Capture' };

const COUNTING_WIDTH = 72;
const STOP_WIDTH = 44;
/** Width of the icon, the gap and the padding, in pixels. */
const WIDTH_BESIDE_LABEL = 58;

/**
 * A second click within this time is part of a double-click. Later clicks on "Stop" count, even in a series that began
 * while the button was disabled.
 */
const DOUBLE_CLICK_MS = 1000;

/** Returns the width of a label in whole pixels, or its usual width before it is measured. */
const useLabelWidth = (label: RefObject<HTMLElement | null>, usualWidth: number): number =>
  Math.ceil(useMeasuredWidth(label) ?? usualWidth);

interface PrimaryButtonProps {
  ref?: Ref<HTMLButtonElement> | undefined;
  view: DockView;
  /** Whether the button is named "Record" or "Capture". */
  intent: DockIntent;
  /** Remaining seconds of the countdown, or null if none is running. */
  countdown: number | null;
  disabled: boolean;
  onClick: () => void;
}

/** The last button of the bar. Starts a recording or screenshot, shows the countdown and stops a recording. */
export function PrimaryButton({ ref, view, intent, countdown, disabled, onClick }: PrimaryButtonProps) {
  const recordLabel = useRef<HTMLSpanElement>(null);
  const captureLabel = useRef<HTMLSpanElement>(null);
  const labelWidths = { record: useLabelWidth(recordLabel, 43), capture: useLabelWidth(captureLabel, 50) };

  // Keeps the last number visible while the countdown fades out.
  const [lastCountdown, setLastCountdown] = useState(countdown);
  if (countdown !== null && countdown !== lastCountdown) setLastCountdown(countdown);

  const acceptedClickAtMs = useRef(Number.NEGATIVE_INFINITY);
  const face = view === 'recording' ? 'stop' : countdown === null ? 'intent' : 'countdown';
  const widths = { stop: STOP_WIDTH, countdown: COUNTING_WIDTH, intent: labelWidths[intent] + WIDTH_BESIDE_LABEL };
  const names = { stop: 'Stop recording', countdown: 'Cancel recording countdown', intent: intentNames[intent] };
  const layer = (name: typeof face) => ({ className: styles.layer, 'data-shown': name === face ? '' : undefined });

  return (
    <DockButton
      ref={ref}
      className={styles.button}
      data-view={view}
      aria-label={names[face]}
      disabled={disabled}
      style={{ width: widths[face] }}
      onClick={({ detail, timeStamp }) => {
        // Ignores the second click of a double-click, which would cancel what the first click has started.
        if (detail > 1 && (face !== 'stop' || timeStamp - acceptedClickAtMs.current < DOUBLE_CLICK_MS)) return;
        acceptedClickAtMs.current = timeStamp;
        onClick();
      }}
    >
      <span {...layer('intent')}>
        <span className={styles.icons} data-intent={intent}>
          <RecordIcon size={20} />
          <CaptureIcon size={20} />
        </span>
        <span className={styles.labels} data-intent={intent} style={{ width: labelWidths[intent] }}>
          <span ref={recordLabel}>{intentNames.record}</span>
          <span ref={captureLabel}>{intentNames.capture}</span>
        </span>
      </span>
      <span {...layer('countdown')}>
        <svg aria-hidden width="16" height="16" viewBox="0 0 16 16" className={styles.ring}>
          <circle cx="8" cy="8" r="7" className={styles.track} />
          {/* The key restarts the ring's animation with each second. */}
          <circle key={lastCountdown} cx="8" cy="8" r="7" className={styles.rest} />
        </svg>
        <span className={styles.seconds}>{lastCountdown}</span>
      </span>
      <span {...layer('stop')}>
        <StopIcon size={18} />
      </span>
    </DockButton>
  );
}
