import { type Ref, useEffect, useState } from 'react';
import { DockButton } from './dock-button';
import { DockCollapsible } from './dock-collapsible';
import { DockDivider } from './dock-divider';
import {
  BinIcon,
  EditIcon,
  ExpandedDotsIcon,
  MoreDotsIcon,
  PauseIcon,
  RestartIcon,
  ResumeIcon,
} from './icons/dock-icons';
import styles from './recording-controls.module.css';
import type { RowTooltips } from './use-row-tooltips';

/**
 * Time for which "Pause" is disabled after "More" was clicked, because the button moves under the pointer during a
 * double-click.
 */
const PAUSE_GUARD_MS = 400;

export interface RecordingControlsProps {
  elapsedMs?: number;
  isPaused?: boolean;
  canPause?: boolean;
  /** True while the recording is starting or stopping. */
  recordingControlsDisabled?: boolean;
  onPause?: () => void;
  onResume?: () => void;
  onRestart?: () => void;
  onDiscard?: () => void;
  isDrawing?: boolean;
  /** Called to start or end drawing on the screen. */
  onEdit?: () => void;
  moreButton?: Ref<HTMLButtonElement>;
}

/** Formats a duration as minutes and seconds. An hour is "60:00". */
function formatElapsedTime(elapsedMs: number): string {
  const seconds = Math.floor(Math.max(0, elapsedMs) / 1000);
  return `${Math.floor(seconds / 60)}:${String(seconds % 60).padStart(2, '0')}`;
}

export function RecordingControls({
  isShown,
  tooltips,
  elapsedMs = 0,
  isPaused = false,
  canPause = true,
  recordingControlsDisabled = false,
  isDrawing = false,
  onPause,
  onResume,
  onRestart,
  onDiscard,
  onEdit,
  moreButton,
}: RecordingControlsProps & { isShown: boolean; tooltips: RowTooltips }) {
  const [isOpen, setOpen] = useState(false);
  const [isPauseGuarded, setPauseGuarded] = useState(false);
  // Hides the additional buttons again for the next recording.
  if (isOpen && !isShown) setOpen(false);

  useEffect(() => {
    if (!isPauseGuarded) return;
    const end = setTimeout(setPauseGuarded, PAUSE_GUARD_MS, false);
    return () => clearTimeout(end);
  }, [isPauseGuarded]);

  const toggle = () => {
    setPauseGuarded(!isOpen);
    setOpen(!isOpen);
  };

  return (
    <>
      <DockCollapsible expanded={isOpen}>
        <DockButton
          aria-label="Delete"
          disabled={recordingControlsDisabled}
          onClick={onDiscard}
          {...tooltips.anchor('delete')}
        >
          <BinIcon size={18} />
        </DockButton>
        <DockButton
          aria-label="Restart"
          disabled={recordingControlsDisabled}
          onClick={onRestart}
          {...tooltips.anchor('restart')}
        >
          <RestartIcon size={18} />
        </DockButton>
        <DockButton
          aria-label={isPaused ? 'Resume' : 'Pause'}
          disabled={recordingControlsDisabled || isPauseGuarded}
          // Not `disabled`, to keep the focus while the recorder pauses. The next key press can then resume.
          aria-disabled={!canPause}
          onClick={canPause ? (isPaused ? onResume : onPause) : undefined}
          {...tooltips.anchor('pause')}
        >
          {isPaused ? <ResumeIcon size={18} /> : <PauseIcon size={18} />}
        </DockButton>
        <DockDivider />
        <DockButton
          aria-label="Draw"
          aria-pressed={isDrawing}
          isActive={isDrawing}
          disabled={recordingControlsDisabled}
          onClick={onEdit}
          {...tooltips.anchor('draw')}
        >
          <EditIcon size={18} />
        </DockButton>
        <DockDivider />
      </DockCollapsible>
      <DockButton
        ref={moreButton}
        aria-label="More controls"
        aria-expanded={isOpen}
        disabled={recordingControlsDisabled}
        onClick={toggle}
      >
        {isOpen ? <ExpandedDotsIcon size={22} /> : <MoreDotsIcon size={22} />}
      </DockButton>
      <span className={styles.time} data-resting={isPaused ? '' : undefined} role="timer" aria-label="Recorded time">
        {formatElapsedTime(elapsedMs)}
      </span>
      <DockDivider />
    </>
  );
}
