/*
 * Runs the dock's bar in a browser with its state simulated here. A single state object holds the
 * phase, the recording and the options; the bar's callbacks merge changes into it, and most of it
 * goes back to the bar as props. Record leads from the picker to the controls, through the
 * countdown and into the recording, with `useSimulatedTime` moving the last two along. Media
 * devices are the real ones, and actions without a simulation only log a line.
 */
import { type ReactNode, useEffect, useState } from 'react';
import type { DockIntent } from '#contracts/capture/dock';
import { listMediaDevices } from '#page-services/media/list-media-devices';
import {
  RecordCaptureDockShell,
  type RecordCaptureDockShellProps,
} from '#shared/dock-bar/record-capture-dock-shell.tsx';
import { showPage } from '#ui-kit/layout/show-page.tsx';
import styles from './dock-prototype-page.module.css';

const COUNTDOWN_SECONDS = 3;
/**
 * Interval of the simulated clock, and also the amount it adds each time.
 */
const CLOCK_STEP_MS = 250;

type Phase = 'picker' | 'controls' | 'countdown' | 'recording';

/**
 * The casts widen the literals, because `PrototypeState` is derived from this object. Without them
 * `phase` would be any string, and the fields that start as null could hold nothing else.
 */
const initialState = {
  intent: 'capture' as DockIntent,
  phase: 'picker' as Phase,
  countdown: null as number | null,
  elapsedMs: 0,
  isPaused: false,
  isDrawing: false,
  drawingColor: '#FF0000',
  captureMode: 'full-screen' as RecordCaptureDockShellProps['captureMode'],
  selectedMicId: null as string | null,
  selectedCameraId: null as string | null,
  fps: 60 as RecordCaptureDockShellProps['fps'],
  recordingResolution: '1080p' as RecordCaptureDockShellProps['recordingResolution'],
  countInSeconds: 3 as number | null,
  showCameraPreviewEnabled: false,
  showDesktopIcons: true,
  showAreaGrid: true,
};
type PrototypeState = typeof initialState;

/**
 * Returns a handler, so that the text is logged when the handler is called and not during
 * rendering.
 */
const say = (text: string) => () => console.log(text);

/**
 * Drives the countdown and the clock from the current state. `change` is a dependency of both
 * effects, so it must keep its identity between renders, as a state setter does; otherwise each
 * render would restart the timers.
 */
function useSimulatedTime(
  { phase, countdown, isPaused }: PrototypeState,
  change: (step: (state: PrototypeState) => PrototypeState) => void,
) {
  useEffect(() => {
    if (phase !== 'countdown' || countdown === null) return;
    // Each tick changes `countdown`, which runs the effect again for the next one. From 3 the
    // ticks give 2, then 1, then the recording, three seconds after the start.
    const tick = setTimeout(() => {
      change((state) => (countdown <= 1 ? { ...state, phase: 'recording' } : { ...state, countdown: countdown - 1 }));
    }, 1000);
    // Leaving the phase cancels the pending tick, so going back to the picker during the countdown
    // can't start a recording afterwards.
    return () => clearTimeout(tick);
  }, [phase, countdown, change]);

  useEffect(() => {
    if (phase !== 'recording' || isPaused) return;
    // Counts steps and doesn't measure time. A pause drops the step under way, so up to 250 ms are
    // lost each time.
    const clock = setInterval(() => {
      change((state) => ({ ...state, elapsedMs: state.elapsedMs + CLOCK_STEP_MS }));
    }, CLOCK_STEP_MS);
    return () => clearInterval(clock);
  }, [phase, isPaused, change]);
}

/** Test page for the dock's bar, with simulated recordings instead of the application. */
function DockPrototypePage() {
  const [state, setState] = useState(initialState);
  useSimulatedTime(state, setState);
  // `shown` keeps what is passed to the bar unchanged; the three others are adapted first.
  const { phase, countdown, intent, ...shown } = state;

  // Merges into the latest state, so that several changes before one render don't overwrite each
  // other.
  const update = (changes: Partial<PrototypeState>) => setState((current) => ({ ...current, ...changes }));
  // Makes a change handler for one field, with the value's type taken from that field.
  const updateOf =
    <Key extends keyof PrototypeState>(key: Key) =>
    (value: PrototypeState[Key]) =>
      update({ [key]: value });
  const backToPicker = () => update({ phase: 'picker', countdown: null, elapsedMs: 0 });
  // Returns to the controls and not to the picker, and clears whatever belonged to the recording.
  // The chosen options stay.
  const stop = () => update({ phase: 'controls', countdown: null, elapsedMs: 0, isPaused: false, isDrawing: false });

  // The intent can be switched before a recording only; in the picker, the bar itself sets it.
  const hasControls = phase === 'controls' || phase === 'countdown';
  const intentButton = (target: DockIntent, label: ReactNode) => (
    <button
      type="button"
      className={styles.button}
      aria-pressed={intent === target}
      disabled={!hasControls}
      onClick={() => update({ intent: target })}
    >
      {label}
    </button>
  );

  return (
    <div className={styles.page}>
      <div className={styles.buttons}>
        {intentButton('record', 'Show Recorder')}
        {intentButton('capture', 'Show Capture')}
        <button type="button" className={styles.button} disabled={phase === 'picker'} onClick={backToPicker}>
          Back to Picker
        </button>
      </div>
      <RecordCaptureDockShell
        {...shown}
        view={phase === 'countdown' ? 'controls' : phase}
        intent={intent}
        countdown={phase === 'countdown' ? countdown : null}
        onSelectIntent={(chosen) => update({ intent: chosen, phase: 'controls' })}
        onPrimaryAction={async () => {
          // Does nothing for a capture. The check of the phase also keeps a second click from
          // restarting a countdown that is running.
          if (intent === 'record' && phase === 'controls') update({ phase: 'countdown', countdown: COUNTDOWN_SECONDS });
        }}
        onClose={backToPicker}
        onStop={stop}
        onDiscard={() => {
          console.log('discard');
          stop();
        }}
        onRestart={() => {
          console.log('restart');
          // Sets the clock to zero within the same recording, without a new countdown.
          update({ elapsedMs: 0 });
        }}
        onPause={() => update({ isPaused: true })}
        onResume={() => update({ isPaused: false })}
        onEdit={() => update({ isDrawing: !state.isDrawing })}
        onDrawingColorChange={updateOf('drawingColor')}
        onCaptureModeChange={updateOf('captureMode')}
        onSelectedMicIdChange={updateOf('selectedMicId')}
        onSelectedCameraIdChange={updateOf('selectedCameraId')}
        onFpsChange={updateOf('fps')}
        onRecordingResolutionChange={updateOf('recordingResolution')}
        onCountInSecondsChange={updateOf('countInSeconds')}
        onShowCameraPreviewChange={updateOf('showCameraPreviewEnabled')}
        onShowDesktopIconsChange={updateOf('showDesktopIcons')}
        onShowAreaGridChange={updateOf('showAreaGrid')}
        microphoneSupported
        loadMicrophoneDevices={() => listMediaDevices('audioinput')}
        loadCameraDevices={() => listMediaDevices('videoinput')}
        onUploadVideo={say('upload video')}
        onOpenProject={say('open project')}
        onOpenSettings={say('open settings')}
        onOpenAccount={say('open account')}
      />
      <p className={styles.help}>
        Pick Record or Capture in the picker below. Camera/mic dropdowns use your real browser devices (grant permission
        once to see labels). Click Record to run the countdown, then watch it morph into the recording controls. "Back
        to Picker" resets for repeat testing.
      </p>
    </div>
  );
}

showPage(<DockPrototypePage />);
