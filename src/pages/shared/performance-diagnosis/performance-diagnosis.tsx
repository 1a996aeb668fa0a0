/*
 * Shows the view that fits the current phase of a performance diagnosis: dialogs before and after
 * the measurement, and a slim status bar during it, so that the editor stays usable. The phases,
 * timing and saving live in usePerformanceDiagnosis; this code renders its state and calls start,
 * reset and save. A parent opens the flow through a ref, and closing or cancelling goes through
 * reset.
 */
import { Activity, RotateCcw, X } from 'lucide-react';
import { type Ref, useImperativeHandle } from 'react';
import type { EditorPerformanceProjectContext } from '#page-services/diagnostics/performance-sample';
import { offeredBridge } from '#page-services/page-bridge';
import { IconButton } from '#ui-kit/buttons/icon-button.tsx';
import { AppDialog, AppDialogButton, type AppDialogProps } from '#ui-kit/dialogs/app-dialog.tsx';
import { stacking } from '#ui-kit/stacking.ts';
import styles from './performance-diagnosis.module.css';
import { DIAGNOSIS_DURATION_MS, usePerformanceDiagnosis } from './use-performance-diagnosis';

type EditorKind = EditorPerformanceProjectContext['editorKind'];

const CANCEL_LABEL = 'Cancel diagnosis';

/**
 * The order matters, as the status bar moves through a list from top to bottom. Each entry gets an
 * equal part of the measurement: over 30 seconds, 6 seconds for a capture and 5 for a recording.
 */
const SUGGESTIONS: Record<EditorKind, string[]> = {
  capture: [
    'Move and resize an item',
    'Add an item or draw something',
    'Crop the capture',
    'Change the background or wallpaper',
    'Repeat the action that felt slow',
  ],
  recording: [
    'Play the recording',
    'Scrub across the timeline',
    'Move and resize an overlay',
    'Add or edit an item',
    'Try crop or zoom work',
    'Repeat the action that felt slow',
  ],
};

function DiagnosisDialog({ title, ...rest }: AppDialogProps) {
  const heading = (
    <span className={styles.title}>
      <Activity size={18} />
      {title}
    </span>
  );
  // The remaining props come last, so a caller can override the width.
  return <AppDialog title={heading} width={440} {...rest} />;
}

function StatusBar(props: { editorKind: EditorKind; elapsedMs: number; onCancel: () => void }) {
  const suggestions = SUGGESTIONS[props.editorKind];
  // After 12 of 30 seconds in a recording, 0.4 * 6 = 2.4 gives index 2, "Move and resize an
  // overlay". At the very end the index equals the length of the list, and the suggestion is
  // simply blank.
  const index = Math.floor((props.elapsedMs / DIAGNOSIS_DURATION_MS) * suggestions.length);
  // The remaining time is rounded up, so 18.5 seconds read as 19 and 0 appears only when the time
  // has run out.
  return (
    <div className={styles.statusBar} role="status" style={{ zIndex: stacking.sideModal }}>
      <span className={styles.remaining}>{Math.ceil((DIAGNOSIS_DURATION_MS - props.elapsedMs) / 1000)}s</span>
      <span className={styles.suggestion}>{suggestions[index]}</span>
      <IconButton aria-label={CANCEL_LABEL} size={28} radius={14} chromeOpacity={0.6} onClick={props.onCancel}>
        <X size={14} />
      </IconButton>
    </div>
  );
}

export interface PerformanceDiagnosisHandle {
  open: () => void;
}

interface PerformanceDiagnosisProps {
  editorKind: EditorKind;
  /**
   * A function rather than a value, so the context can be read when the hook needs it. The editor
   * kind is left out because the component adds it.
   */
  getProjectContext: () => Omit<EditorPerformanceProjectContext, 'editorKind'>;
  ref: Ref<PerformanceDiagnosisHandle>;
}

/** Guides the user through a performance measurement of a slow editor, and saves a report. */
export function PerformanceDiagnosis({ editorKind, getProjectContext, ref }: PerformanceDiagnosisProps) {
  // The editor kind is spread last, so it wins over a key of that name in the project context.
  const { state, open, start, reset, save } = usePerformanceDiagnosis(() => ({ ...getProjectContext(), editorKind }));
  // Without a dependency list the handle is renewed after every render, so the parent calls the
  // current open function.
  useImperativeHandle(ref, () => ({ open }));

  const resetButton = (label: string) => (
    <AppDialogButton tone="secondary" onClick={reset}>
      {label}
    </AppDialogButton>
  );

  // The phase also decides which other fields the state has, such as remainingSeconds or
  // savedPath, so they are read only within their own case.
  switch (state.phase) {
    case 'idle':
      return null;
    case 'intro':
      return (
        <DiagnosisDialog
          title="Diagnose performance"
          description="For 30 seconds, Lumarek measures editor responsiveness while you try the actions that feel slow. Your project changes are retained."
          detail="Collected: frame timing, long tasks, operation timing, Lumarek process CPU and memory, thermal and battery state, display details, media dimensions, layer counts, and GPU feature status. Not collected: screenshots, project text, filenames, paths, authentication data, network activity, or names of external processes."
          onClose={reset}
          closeLabel={CANCEL_LABEL}
          footer={
            <>
              {resetButton('Cancel')}
              <AppDialogButton onClick={start}>Start Diagnosis</AppDialogButton>
            </>
          }
        />
      );
    case 'countdown':
      return (
        <DiagnosisDialog
          title="Get ready"
          description="The diagnosis will begin automatically. Start with an action that has felt slow."
          detail={`Starting in ${state.remainingSeconds}...`}
          onClose={reset}
          closeLabel={CANCEL_LABEL}
          footer={resetButton('Cancel')}
        />
      );
    case 'capturing':
      return <StatusBar editorKind={editorKind} elapsedMs={state.elapsedMs} onCancel={reset} />;
    // Neither this dialog nor the one for saving gets a close handler or buttons, so the user
    // can't reset the flow from here while the report is being prepared or saved.
    case 'preparing':
      return (
        <DiagnosisDialog
          title="Preparing report"
          description="Performance monitoring has stopped. Lumarek is preparing the completed report."
        />
      );
    case 'saving':
      return (
        <DiagnosisDialog
          title="Save diagnosis report"
          description="Choose where to save the JSON report in the macOS dialog."
        />
      );
    // Revealing the file is optional in the bridge; where it isn't offered, the button does
    // nothing. The dialog stays open either way until it is closed or Done is pressed.
    case 'complete':
      return (
        <DiagnosisDialog
          title="Diagnosis saved"
          description="Send this JSON file to Lumarek so the team can investigate the performance issue."
          detail={state.savedPath}
          onClose={reset}
          footer={
            <>
              <AppDialogButton tone="secondary" onClick={() => void offeredBridge().revealPath?.(state.savedPath)}>
                Open Finder
              </AppDialogButton>
              <AppDialogButton onClick={reset}>Done</AppDialogButton>
            </>
          }
        />
      );
    // Covers two outcomes. If a report exists, for example after a cancelled save dialog, the same
    // report is passed to save again without a new measurement, and closing discards it. If there
    // is none, the measurement failed and the save button is disabled; the extra check in its
    // handler also proves to the type checker that a report is present.
    case 'save-pending':
      return (
        <DiagnosisDialog
          title="Report not saved"
          description={
            state.report
              ? 'The completed diagnosis is still available. Save it again or close to discard it.'
              : 'The diagnosis could not be completed. Close this message and try again.'
          }
          detail={state.error}
          onClose={reset}
          footer={
            <>
              {resetButton('Close')}
              <AppDialogButton disabled={!state.report} onClick={() => state.report && save(state.report)}>
                <RotateCcw size={16} />
                Save Again
              </AppDialogButton>
            </>
          }
        />
      );
  }
}
