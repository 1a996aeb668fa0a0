import { type Ref, useEffect, useRef, useState } from 'react';
import type { DockIntent } from '#contracts/capture/dock';
import type { CaptureMode } from '#contracts/capture/screenshot';
import { captureTargets } from './capture-targets';
import { ControlsSlots } from './controls-slots';
import { type DockDevices, useDockDevices } from './devices/use-dock-devices';
import { DockButton } from './dock-button';
import { DockCollapsible } from './dock-collapsible';
import { DockDragHandle } from './dock-drag-handle';
import { DrawingColorPalette } from './drawing-color-palette';
import { CloseIcon } from './icons/dock-icons';
import { DockPopover } from './menus/dock-popover';
import type { DockSettings } from './menus/settings-groups';
import { useDockPopover } from './menus/use-dock-popover';
import { DashboardSlot, RecordChoice } from './picker-slots';
import { PrimaryButton } from './primary-button';
import styles from './record-capture-dock-shell.module.css';
import { RecordingControls, type RecordingControlsProps } from './recording-controls';
import { RowTooltip, type RowTooltipText } from './row-tooltip';
import { useCaptureModeKeys } from './use-capture-mode-keys';
import { useRowTooltips } from './use-row-tooltips';

/** "picker" asks what to do, and "controls" has the settings of a recording or screenshot. */
export type DockView = 'picker' | 'controls' | 'recording';

export interface RecordCaptureDockShellProps extends DockDevices, DockSettings, RecordingControlsProps {
  view?: DockView;
  /** Whether the controls are for a recording or a screenshot. */
  intent: DockIntent;
  onSelectIntent?: (intent: DockIntent) => void;
  captureMode: CaptureMode;
  /** Called on every selection, even of the current mode. */
  onCaptureModeChange: (mode: CaptureMode) => void;
  /** Whether keys can select what to capture. */
  captureModeShortcutsEnabled?: boolean;
  onPrimaryAction: () => Promise<void>;
  mainButton?: Ref<HTMLButtonElement>;
  onClose: () => void;
  /** Opens the library. Without this callback, the button is disabled. */
  onOpenLibrary?: (() => void) | undefined;
  /** Whole seconds until the start, or null if no countdown is running. */
  countdown?: number | null;
  onCountdownCancel?: () => void;
  onStop?: () => void;
  /** Hex colour with six digits, such as "#FF0000". */
  drawingColor?: string;
  /** Called when the user picks a pen colour. Without this callback, no colours are shown. */
  onDrawingColorChange?: (color: string) => void;
  /** Whether to skip all animations. */
  instant?: boolean;
  /** Whether the bar is fading out. */
  dissolving?: boolean;
  /** Called when a popover opens and when the last one has closed. */
  onPickerOpenChange?: (isOpen: boolean) => void;
}

const barTooltips: Record<string, RowTooltipText> = {
  close: { label: 'Close', shortcut: 'ESC', shortcutWidth: 36 },
  ...Object.fromEntries(captureTargets.map(({ mode, label, shortcut }) => [mode, { label, shortcut }])),
  microphone: { label: 'Microphone recording requires macOS 15+' },
  dashboard: { label: 'Open dashboard' },
};

const recordingTooltips = (isPaused: boolean): Record<string, RowTooltipText> => ({
  delete: { label: 'Delete' },
  restart: { label: 'Restart' },
  pause: { label: isPaused ? 'Resume' : 'Pause' },
  draw: { label: 'Draw', shortcut: '⌥D', shortcutWidth: 34 },
});

/** Performs the current action of the primary button. Rejects if the start fails; the caller informs the user. */
async function pressPrimaryButton(
  { view, countdown, onStop, onCountdownCancel, onSelectIntent, onPrimaryAction }: RecordCaptureDockShellProps,
  setStarting: (isStarting: boolean) => void,
): Promise<void> {
  if (view === 'recording') return onStop?.();
  if (countdown != null) return onCountdownCancel?.();
  if (view === 'picker') return onSelectIntent?.('capture');
  setStarting(true);
  try {
    await onPrimaryAction();
  } finally {
    setStarting(false);
  }
}

/** The dock's bar. Displays its props and reports all actions to the page. */
export function RecordCaptureDockShell(props: RecordCaptureDockShellProps) {
  const { view = 'controls', intent, countdown = null, instant = false, dissolving = false } = props;
  const { onSelectIntent, onClose, onPickerOpenChange, onDrawingColorChange } = props;

  const bar = useRef<HTMLDivElement>(null);
  const tooltips = useRowTooltips(bar);
  const groupTooltips = useRowTooltips(bar);
  const [isStarting, setStarting] = useState(false);
  const devices = useDockDevices(props, isStarting);
  const isStill = instant || dissolving;
  const popover = useDockPopover({ row: bar, view, intent, isStill, onClosedAtOnce: tooltips.clear });

  // biome-ignore lint/correctness/useExhaustiveDependencies: only a change is told
  useEffect(() => onPickerOpenChange?.(popover.shown !== null), [popover.shown]);

  useCaptureModeKeys(props.captureModeShortcutsEnabled ?? true, (mode) => {
    if (view === 'controls') props.onCaptureModeChange(mode);
    return view === 'controls';
  });

  const close = () => {
    popover.closeAtOnce();
    onClose();
  };
  const start = (isNowStarting: boolean) => {
    if (isNowStarting) devices.stopMeasuring();
    setStarting(isNowStarting);
  };
  const isCounting = view !== 'recording' && countdown !== null;
  const durationMs = view === 'recording' ? 500 : 380;
  return (
    <div className={styles.dock} data-instant={instant ? '' : undefined} data-dissolving={dissolving ? '' : undefined}>
      <div ref={bar} className={styles.bar} data-end={isCounting ? 'wide' : view}>
        <DockCollapsible expanded={view !== 'recording'} gap={2} durationMs={durationMs}>
          <DockButton aria-label="Close" onClick={close} {...tooltips.anchor('close')}>
            <CloseIcon size={32} className={styles.close!} />
          </DockButton>
          <DockDragHandle />
        </DockCollapsible>
        <ControlsSlots props={props} devices={devices} popover={popover} tooltips={tooltips} durationMs={durationMs} />
        <DockCollapsible expanded={view === 'recording'} gap={0} durationMs={durationMs}>
          <RecordingControls {...props} isShown={view === 'recording'} tooltips={groupTooltips} />
        </DockCollapsible>
        <RecordChoice isShown={view === 'picker'} durationMs={durationMs} onSelect={() => onSelectIntent?.('record')} />
        <PrimaryButton
          ref={props.mainButton}
          view={view}
          intent={view === 'picker' ? 'capture' : intent}
          countdown={isCounting ? countdown : null}
          disabled={props.recordingControlsDisabled === true && !isCounting}
          onClick={() => pressPrimaryButton(props, start)}
        />
        <DashboardSlot {...props} isShown={view === 'picker'} tooltips={tooltips} />
      </div>
      <RowTooltip tooltips={tooltips} texts={barTooltips} />
      {/* The tooltips are hidden while the pen's colours are shown in the same place. */}
      {!props.isDrawing && <RowTooltip tooltips={groupTooltips} texts={recordingTooltips(props.isPaused ?? false)} />}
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
