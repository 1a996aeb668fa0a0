/*
 * Runs one export at a time as a state machine, whose phase is kept in a store and mirrored to the
 * editor as `isExporting`. `start` checks the request, asks for an output path if there is a page
 * bridge, and passes the work to `run`. That function ticks the meter, waits for an outcome and
 * turns it into the final phase. With a bridge the work is a job that is followed through its
 * updates, and without one the page encodes the video itself. `reattach` sends a job that is
 * already running through the same `run`. `cancel` reaches the work through the shared
 * `cancellation`.
 */
import { messageOf } from '#contracts/base/message-of';
import type { ListedExportJob } from '#contracts/export/export-job';
import type { ExportSettings } from '#contracts/export/export-scene';
import { isHiddenTempOutputPath } from '#contracts/export/hidden-temp-output-path';
import { abortable, isExportAbortError } from '#export-engine/abort';
import { type AppUiError, createAppUiError } from '#page-services/app-ui-error';
import { trackEvent } from '#page-services/diagnostics/analytics';
import { getPageBridge, hasPageBridge } from '#page-services/page-bridge';
import { createStore } from '#page-services/store';
import { clamp } from '#render-model/base/numbers';
import type { Editor } from '../../editor/editor';
import { waitForBackground } from '../../presets/desktop-wallpaper';
import { estimateExport } from '../export-estimate';
import { canExport, getExportInput } from '../export-input';
import { DEFAULT_EXPORT_SETTINGS, listAvailableResolutions, resolveExportSettings } from '../export-settings';
import type { ExportInput } from '../start/export-scene';
import { rememberExportFailure, trackPreparation } from '../start/preparations';
import { resolveExportOutputPath, startVideoExport } from '../start/start-video-export';
import type { ExportOutcome, ExportRun } from './export-outcome';
import { watchExportJobs } from './follow-export-job';
import { exportInPage } from './in-page-export';
import { ProgressMeter, type ProgressReading } from './progress-meter';

const TICK_MS = 100;
/** Part of the progress bar for collecting the files. */
const PREPARATION_SHARE = 0.08;
/** Time for the bar to reach its end, and then for the full bar to stay visible. */
const FILLING_MS = 220;
const FULL_MS = 180;

const GIF_NEEDS_APP = createAppUiError(
  'GIF export requires the desktop app',
  'Export this project as MP4, or open it in the desktop app to export a GIF.',
  { detail: 'The browser export path only writes MP4 video.', actionLabel: 'Dismiss' },
);

const createExportError = (detail: string | undefined): AppUiError =>
  createAppUiError('Export failed', "The video export didn't finish successfully.", {
    detail: detail || 'Please try again. If this keeps happening, try a lower export setting.',
    actionLabel: 'Dismiss',
  });

export type ExportPhase =
  | { name: 'idle' }
  /** The save dialog is open. */
  | { name: 'choosing' }
  | ({ name: 'exporting' } & ProgressReading)
  | {
      name: 'succeeded';
      filePath: string | null;
      settings: ExportSettings;
      /** Id of the exported project, or null if the project is saved or unknown. */
      unsavedProjectId: string | null;
    }
  | { name: 'failed'; error: AppUiError };

export interface ExportState {
  /** Settings as the user has chosen them. `resolveExportSettings` adapts them to the recording. */
  settings: ExportSettings;
  isPopoverOpen: boolean;
  phase: ExportPhase;
}

type OnExportComplete = (filePath: string | null) => Promise<{ projectSaved: boolean }>;

/**
 * What `run` needs to know about one export. The values are fixed when it starts, so edits made
 * meanwhile don't change what is reported at its end.
 */
interface Attempt {
  /** Null for a job that was already running when the page opened. It may belong to another project. */
  settings: ExportSettings | null;
  projectId: string | null;
  startedAtMs: number;
  meter: ProgressMeter;
  work(run: ExportRun): Promise<ExportOutcome>;
}

const wait = (delayMs: number) => new Promise((resolve) => setTimeout(resolve, delayMs));

/**
 * Returns the outcome for an error. Codecs that give up also throw abort errors, so only the signal tells whether the
 * user has cancelled.
 */
const toOutcome = (cause: unknown, signal: AbortSignal): ExportOutcome =>
  signal.aborted && isExportAbortError(cause)
    ? { status: 'cancelled' }
    : { status: 'failed', cause, detail: cause instanceof Error ? cause.message : undefined };

async function exportInApp(input: ExportInput, outputPath: string, run: ExportRun): Promise<ExportOutcome> {
  // Must come before the export is started, because updates that are sent before this line aren't
  // collected.
  const jobs = watchExportJobs();
  try {
    // Half of the preparation gives 0.08 * 0.5 = 0.04, so the bar heads for 4 %. The job later
    // reports on its own scale from 0 to 1, and the meter ignores those reports until they exceed
    // what the preparation has reached.
    const onPrepareProgress = (fraction: number) => run.meter.report(PREPARATION_SHARE * clamp(fraction, 0, 1));
    const starting = startVideoExport(input, { signal: run.signal, outputPath, onPrepareProgress });
    // Doesn't wait for a cancelled preparation, which deletes its files by itself.
    return await jobs.follow(await abortable(trackPreparation(starting), run.signal), run);
  } finally {
    jobs.close();
  }
}

export type ExportController = ReturnType<typeof createExportController>;

/** Runs the editor's exports, one at a time, from the click to the dialog with the result. */
export function createExportController(editor: Editor, onExportComplete: OnExportComplete) {
  const store = createStore<ExportState>({
    settings: DEFAULT_EXPORT_SETTINGS,
    isPopoverOpen: false,
    phase: { name: 'idle' },
  });
  let cancellation: AbortController | null = null;

  // A result that is still shown doesn't count as busy, so a new export can replace it.
  const isBusy = () => ['choosing', 'exporting'].includes(store.getState().phase.name);
  const resolveSettings = () =>
    resolveExportSettings(store.getState().settings, listAvailableResolutions(editor.getDocument()));
  /** Changes the chosen settings. A GIF has a fixed size and frame rate, so those for videos are kept. */
  function changeSettings(changes: Partial<ExportSettings>): void {
    const { settings } = store.getState();
    // While GIF is chosen, a change without a format is dropped as a whole. A change that names a
    // format passes, and the size and frame rate chosen earlier for videos then apply again.
    if (settings.format === 'gif' && !changes.format) return;
    store.update({ settings: { ...settings, ...changes } });
  }

  function setPhase(phase: ExportPhase): void {
    store.update({ phase });
    // Stays false while the save dialog is open, because only the exporting phase counts. The
    // editor's view is updated with every tick of an export.
    editor.setView({ isExporting: phase.name === 'exporting' });
  }

  function revealAndNotify(filePath: string): void {
    const { revealExportsAfterSave, notifyWhenRecordingExportComplete } = editor.getView().preferences;
    const bridge = getPageBridge();
    // Neither call is awaited, and a rejection is dropped. The video already exists, so a folder
    // that can't be shown must not turn the export into a failure.
    if (revealExportsAfterSave) bridge.revealPath(filePath).catch(() => {});
    if (notifyWhenRecordingExportComplete) bridge.showRecordingExportCompleteNotification(filePath).catch(() => {});
  }

  async function succeed(filePath: string | null, { meter, settings, projectId }: Attempt): Promise<ExportPhase> {
    store.update({ isPopoverOpen: false });
    meter.report(1);
    await wait(FILLING_MS);
    // The meter finishes at 140 points per second, so 220 ms add about 31 points. A bar that stood
    // at 60 % has come to about 91 % by now, and this sets the rest.
    meter.fill();
    if (filePath) revealAndNotify(filePath);
    // Skips a job that was already running when the page opened. Its video may belong to another project, so it doesn't
    // count as a copy of this one.
    const { projectSaved } = settings ? await onExportComplete(filePath) : { projectSaved: false };
    await wait(FULL_MS);
    const unsavedProjectId = projectSaved ? null : projectId;
    // An export taken over by `reattach` has no settings, so the current ones are returned for it.
    // Its project id is null, which also makes `unsavedProjectId` null.
    return { name: 'succeeded', filePath, settings: settings ?? resolveSettings(), unsavedProjectId };
  }

  async function handleOutcome(outcome: ExportOutcome, attempt: Attempt): Promise<ExportPhase> {
    const { settings, startedAtMs } = attempt;
    // Sent before `succeed` runs, so the duration doesn't contain the pauses for the full bar.
    trackEvent('video_export_finished', {
      status: outcome.status,
      format: settings?.format ?? null,
      resolution: settings?.resolution ?? null,
      fps: settings?.frameRate ?? null,
      engine: outcome.status === 'completed' ? outcome.engine : null,
      duration_seconds: Math.round((Date.now() - startedAtMs) / 1000),
    });
    if (outcome.status === 'completed') return succeed(outcome.filePath, attempt);
    if (outcome.status === 'failed') {
      console.error('Export failed:', outcome.cause);
      rememberExportFailure();
      return { name: 'failed', error: createExportError(outcome.detail) };
    }
    console.info('[export] Export cancelled by user.');
    return { name: 'idle' };
  }

  async function run(attempt: Attempt): Promise<void> {
    const { meter, work } = attempt;
    const tick = () => {
      meter.tick(Date.now());
      setPhase({ name: 'exporting', ...meter.reading });
    };
    // Sets the exporting phase before anything is awaited. From here on `isBusy` refuses a second
    // start, also in the browser, where no choosing phase comes first.
    tick();
    const ticker = setInterval(tick, TICK_MS);
    cancellation = new AbortController();
    const { signal } = cancellation;
    // A rejection becomes an outcome here, so failures and cancellations go through the same steps
    // below as a success.
    const outcome = await work({ meter, signal }).catch((cause) => toOutcome(cause, signal));
    // From now on `cancel` does nothing. The work has ended, and a finished video can't be
    // cancelled while its bar still fills.
    cancellation = null;
    // The ticker has to outlast the work, because `succeed` needs it to show the bar filling up.
    // It must stop before the final phase is set, or the next tick would replace the result with
    // the exporting phase.
    const phase = await handleOutcome(outcome, attempt).finally(() => clearInterval(ticker));
    setPhase(phase);
  }

  function runNewExport(work: (input: ExportInput, run: ExportRun) => Promise<ExportOutcome>): Promise<void> {
    // Comes before the settings and the document are read, so that whatever it still changes there
    // becomes part of the export.
    editor.finishPendingWork();
    const settings = resolveSettings();
    const input = getExportInput(editor.getState(), settings);
    const startedAtMs = Date.now();
    const meter = new ProgressMeter(estimateExport(input), startedAtMs);
    // Taken at the start, so the result refers to the project that was exported even if the
    // document has another id by the end.
    const { projectId } = editor.getDocument();
    return run({ settings, projectId, startedAtMs, meter, work: (running) => work(input, running) });
  }

  async function start(format?: ExportSettings['format']): Promise<void> {
    if (isBusy()) return;
    if (format) changeSettings({ format });
    if (!canExport(editor.getState())) return;
    const settings = resolveSettings();
    if (!hasPageBridge() && settings.format === 'gif') return setPhase({ name: 'failed', error: GIF_NEEDS_APP });
    editor.store.setIsPlaying(false);
    if (!hasPageBridge()) return runNewExport(exportInPage);

    // Set before the dialog is awaited, so that a second request is refused while it is open.
    setPhase({ name: 'choosing' });
    const outputPath = await resolveExportOutputPath(settings.format).catch((cause: unknown) => {
      console.error('Export failed:', cause);
      setPhase({ name: 'failed', error: createExportError(messageOf(cause)) });
    });
    // `null` leads back to idle. `undefined` means that the handler above has already set the
    // failed phase, which must stay visible. The next line ends the call in both cases.
    if (outputPath === null) setPhase({ name: 'idle' });
    if (!outputPath) return;
    // The phase is still choosing during this wait, so no other export can start. `runNewExport`
    // reads the document only afterwards.
    await trackPreparation(waitForBackground(editor));
    await runNewExport((input, running) => exportInApp(input, outputPath, running));
  }

  /** Shows a running export that this window has started, for example after a reload. */
  async function reattach(): Promise<void> {
    if (!hasPageBridge()) return;
    // Watches before it asks for the list. If the job ends between the answer and `follow`, its
    // last state is already stored and resolves the promise at once.
    const jobs = watchExportJobs();
    const isRunningExport = ({ status, tempPath, isOtherWindows }: ListedExportJob) =>
      status === 'running' && !isOtherWindows && isHiddenTempOutputPath(tempPath);
    try {
      const job = (await getPageBridge().listExportJobs()).find(isRunningExport);
      // The list takes time to arrive, and the user may have started an export meanwhile. That
      // export must not be overwritten.
      if (!job || store.getState().phase.name !== 'idle') return;
      const { jobId, startedAtMs, progress, liveSecondsLeft = 0, engine } = job;
      const { seconds } = estimateExport(getExportInput(editor.getState(), resolveSettings()));
      // A progress of 0.4 starts the bar at 40 % instead of 0, and `|| 0` replaces NaN. If the job
      // doesn't tell the time left, it starts at 0, which the meter replaces with its own
      // projection at the next tick.
      const reading = { percent: clamp(100 * progress, 0, 100) || 0, secondsLeft: Math.max(0, liveSecondsLeft) };
      const meter = new ProgressMeter({ seconds, isNative: engine === 'native-helper' }, startedAtMs, reading);
      await run({
        settings: null,
        projectId: null,
        startedAtMs,
        meter,
        work: (running) => jobs.follow(jobId, running),
      });
    } catch (error) {
      console.debug('[export] Failed to reattach active export job:', error);
    } finally {
      jobs.close();
    }
  }

  return {
    store,
    start,
    changeSettings,
    cancel: () => cancellation?.abort(),
    dismiss: () => setPhase({ name: 'idle' }),
    setPopoverOpen: (isPopoverOpen: boolean) => store.update({ isPopoverOpen }),

    /** Starts to handle export requests from the menus. Returns a function that ends this. */
    connect(): () => void {
      void reattach();
      // A request that exists before connecting counts as handled. The id has to be compared
      // because the subscriber also runs for changes that have nothing to do with exports.
      let handled = editor.getView().exportRequest?.id;
      return editor.subscribe(() => {
        const request = editor.getView().exportRequest;
        if (!request || request.id === handled) return;
        handled = request.id;
        void start(request.format);
      });
    },
  };
}
