/*
 * Draws the dock's bar and routes its presses to the callbacks of the page. `view` decides which
 * groups are expanded, while the primary button stays in place and changes its meaning with `view`
 * and `countdown`. The hooks for devices, popover and tooltips are called once here and their
 * results handed down, so that the bar, the popover and the tooltips share one state. The only
 * state kept directly is whether the primary action is still running.
 */
import { type KeyboardEvent, useEffect, useRef, useState } from 'react';
import type { DockIntent } from '#contracts/dock';
import type { CaptureMode } from '#contracts/screenshot';
import { CloseIcon, RecordIcon } from '../dock-icons';
import { ControlsSlots } from './controls-slots';
import { DashboardIcon } from './dashboard-icon';
import { DockButton } from './dock-button';
import { DockCollapsible } from './dock-collapsible';
import { DockDivider } from './dock-divider';
import { DockDragHandle } from './dock-drag-handle';
import { DockPopover } from './dock-popover';
import { DrawingColorPalette } from './drawing-color-palette';
import { PrimaryButton } from './primary-button';
import styles from './record-capture-dock-shell.module.css';
import { RecordingControls, type RecordingControlsProps } from './recording-controls';
import { RowTooltip, type RowTooltipText } from './row-tooltip';
import type { DockSettings } from './settings-groups';
import { useCaptureModeKeys } from './use-capture-mode-keys';
import { type DockDevices, useDockDevices } from './use-dock-devices';
import { useDockPopover } from './use-dock-popover';
import { useRowTooltips } from './use-row-tooltips';

/** The mode picker, the controls of recordings or screenshots, or the bar of a running recording. */
export type DockView = 'picker' | 'controls' | 'recording';

export interface RecordCaptureDockShellProps extends DockDevices, DockSettings, RecordingControlsProps {
  view?: DockView;
  /** What the controls are for. */
  intent: DockIntent;
  /**
   * Gets 'record' from the picker's own button and 'capture' from the primary button, which stands
   * for screenshots while the picker shows.
   */
  onSelectIntent?: (intent: DockIntent) => void;
  captureMode: CaptureMode;
  /** Also called for the mode that is chosen already. */
  onCaptureModeChange: (mode: CaptureMode) => void;
  /** Whether the keys D, W and A choose the mode. */
  captureModeShortcutsEnabled?: boolean;
  /**
   * Called only in the controls view without a countdown. The devices count as starting until the
   * promise settles, so it should settle once the start is over.
   */
  onPrimaryAction: () => Promise<void>;
  /**
   * Called by the close button, and also after `onOpenLibrary`.
   */
  onClose: () => void;
  /** Without it, the dashboard's button is disabled. */
  onOpenLibrary?: (() => void) | undefined;
  /** The whole seconds left until the start; null while nothing is counted. */
  countdown?: number | null;
  /**
   * Called instead of the primary action when the primary button is pressed during a countdown.
   */
  onCountdownCancel?: () => void;
  onStop?: () => void;
  /** Six hexadecimal digits after a "#". */
  drawingColor?: string;
  /** Without it, no colours are offered. */
  onDrawingColorChange?: (color: string) => void;
  /** Changes show without their motion. */
  instant?: boolean;
  /** The bar fades away. */
  dissolving?: boolean;
  /** A popover has appeared, or the last one has gone. */
  onPickerOpenChange?: (isOpen: boolean) => void;
}

/**
 * The keys are the names that buttons pass to `tooltips.anchor`, such as 'close' and 'dashboard'
 * below. A renamed anchor needs the same change here.
 */
const barTooltips: Record<string, RowTooltipText> = {
  close: { label: 'Close', shortcut: 'ESC', shortcutWidth: 36 },
  'full-screen': { label: 'Display', shortcut: 'D' },
  window: { label: 'Window', shortcut: 'W' },
  area: { label: 'Area', shortcut: 'A' },
  microphone: { label: 'Microphone recording requires macOS 15+' },
  dashboard: { label: 'Open dashboard' },
};

/**
 * A function because the text for `pause` depends on the state: it reads "Resume" while the
 * recording is paused.
 */
const recordingTooltips = (isPaused: boolean): Record<string, RowTooltipText> => ({
  delete: { label: 'Delete' },
  replay: { label: 'Replay' },
  pause: { label: isPaused ? 'Resume' : 'Pause' },
  draw: { label: 'Draw', shortcut: '⌥D', shortcutWidth: 34 },
});

/** The dock's bar. It shows what it is given and reports every choice; what happens then is up to its page. */
export function RecordCaptureDockShell(props: RecordCaptureDockShellProps) {
  const { view = 'controls', intent, countdown = null, instant = false, dissolving = false } = props;
  const { onSelectIntent, onClose, onOpenLibrary, onPickerOpenChange, onDrawingColorChange } = props;

  const bar = useRef<HTMLDivElement>(null);
  const tooltips = useRowTooltips(bar);
  // A second set for the controls of a running recording, with its own table of texts. Only the
  // first set is cleared when the popover closes at once.
  const groupTooltips = useRowTooltips(bar);
  const [isStarting, setStarting] = useState(false);
  const devices = useDockDevices(props, isStarting);
  // A bar that is fading away counts as still too, so the popover is told the same in both cases.
  const isStill = instant || dissolving;
  const popover = useDockPopover({ row: bar, view, intent, isStill, onClosedAtOnce: tooltips.clear });

  // biome-ignore lint/correctness/useExhaustiveDependencies: only a change is told
  useEffect(() => onPickerOpenChange?.(popover.shown !== null), [popover.shown]);

  // The result tells the hook whether the key was used. In the picker and during a recording the
  // mode stays as it is and the result is false.
  useCaptureModeKeys(props.captureModeShortcutsEnabled ?? true, (mode) => {
    if (view === 'controls') props.onCaptureModeChange(mode);
    return view === 'controls';
  });

  // Measuring the devices ends before the action begins. `finally` resets the flag after a failed
  // start too, otherwise the devices would stay in their starting state; the error itself still
  // goes on to whoever called.
  const act = async () => {
    devices.stopMeasuring();
    setStarting(true);
    try {
      await props.onPrimaryAction();
    } finally {
      setStarting(false);
    }
  };
  // The order of the checks matters. A running recording is stopped whatever `countdown` says, and
  // a countdown is cancelled before anything new can start. With view 'controls' and countdown 3,
  // a press cancels; with null, it runs `act`. A countdown of 0 still cancels, because only null
  // means that nothing is counted.
  const press = () => {
    if (view === 'recording') return props.onStop?.();
    if (countdown !== null) return props.onCountdownCancel?.();
    return view === 'picker' ? onSelectIntent?.('capture') : act();
  };
  // Escape leaves the popover first and is kept from handlers further out, so one press doesn't
  // also reach the page's own. Without a requested popover, the key passes untouched.
  const leavePopover = (event: KeyboardEvent) => {
    if (event.key !== 'Escape' || !popover.requested) return;
    event.stopPropagation();
    popover.leave();
  };

  // A countdown left over during a recording is ignored. While this is true, the primary button
  // stays enabled even if `recordingControlsDisabled` is set, so that the countdown can still be
  // cancelled.
  const isCounting = view !== 'recording' && countdown !== null;
  // Follows the new view: the change to a recording takes 500 ms, the change back 380 ms.
  const durationMs = view === 'recording' ? 500 : 380;
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: hears the keys of the popover's rows and its button
    <div
      className={styles.dock}
      data-instant={instant ? '' : undefined}
      data-dissolving={dissolving ? '' : undefined}
      onKeyDown={leavePopover}
    >
      <div ref={bar} className={styles.bar}>
        <DockCollapsible expanded={view !== 'recording'} gap={2} durationMs={durationMs}>
          <DockButton
            aria-label="Close"
            onClick={() => {
              // The popover goes before the page hears of the closing, so it isn't left for the
              // page to deal with.
              popover.closeAtOnce();
              onClose();
            }}
            {...tooltips.anchor('close')}
          >
            <CloseIcon size={32} className={styles.close!} />
          </DockButton>
          <DockDragHandle />
        </DockCollapsible>
        <ControlsSlots props={props} devices={devices} popover={popover} tooltips={tooltips} durationMs={durationMs} />
        <DockCollapsible expanded={view === 'recording'} durationMs={durationMs}>
          <RecordingControls {...props} isShown={view === 'recording'} tooltips={groupTooltips} />
        </DockCollapsible>
        <DockCollapsible expanded={view === 'picker'} durationMs={durationMs}>
          <DockButton tone="choice" onClick={() => onSelectIntent?.('record')}>
            <RecordIcon size={20} />
            Record
          </DockButton>
        </DockCollapsible>
        <PrimaryButton
          view={view}
          intent={view === 'picker' ? 'capture' : intent}
          countdown={isCounting ? countdown : null}
          disabled={props.recordingControlsDisabled === true && !isCounting}
          onClick={press}
        />
        <DockCollapsible expanded={view === 'picker'} marginLeft={8}>
          <DockDivider />
          <DockButton
            aria-label="Open dashboard"
            disabled={!onOpenLibrary}
            onClick={() => {
              // The dashboard is asked for first, then the dock closes. Without `onOpenLibrary`
              // the button is disabled, so a click can't merely close the dock.
              onOpenLibrary?.();
              onClose();
            }}
            {...tooltips.anchor('dashboard')}
          >
            <DashboardIcon size={26} />
          </DockButton>
        </DockCollapsible>
        <span
          className={styles.end}
          style={{ width: view === 'picker' ? 0 : isCounting || view === 'recording' ? 8 : 6 }}
        />
      </div>
      <RowTooltip tooltips={tooltips} texts={barTooltips} />
      <RowTooltip tooltips={groupTooltips} texts={recordingTooltips(props.isPaused ?? false)} />
      <DockPopover popover={popover} intent={intent} devices={devices} settings={props} />
      {onDrawingColorChange && (
        <DrawingColorPalette
          isDrawing={props.isDrawing ?? false}
          drawingColor={props.drawingColor ?? '#FF0000'}
          onDrawingColorChange={onDrawingColorChange}
        />
      )}
    </div>
  );
}
