/*
 * Drives the Export button in a real browser, from the click to the dialog that ends an export.
 * The open helper renders the control beside the error dialog and the session's overlays, on top
 * of a fake page bridge. A test then plays the application: it answers the bridge's calls and
 * pushes job updates. What the page sent is read back with bridge.callsOf, and what the user sees
 * through the locators. Updates mostly follow untilStarted, because the page follows a job by its
 * id.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import type { ExportJobSnapshot, NativeExportCapabilities } from '#contracts/export/export-job';
import { createAppUiError } from '#page-services/app-ui-error';
import { createStore } from '#page-services/store';
import type { BridgeAnswers } from '#page-services/testing/fake-page-bridge';
import { nextFrame } from '#page-services/testing/next-frame';
import { FEEDBACK_URL } from '#page-services/window/external-links';
import { TooltipLayer } from '#ui-kit/menus/tooltip.tsx';
import { createRecordingProject } from '../document/recording-project';
import { createEditor } from '../editor/editor';
import type { EditorSession } from '../session/editor-session';
import { SessionOverlays } from '../session/ui/session-overlays';
import type { SessionOverlays as SessionOverlayState } from '../session/workspace';
import { ErrorDialog } from '../shell/error-dialog';
import { ExportControl } from './export-control';
import { isPreparingExport } from './start/preparations';
import { CAPABLE_HELPER, installExportBridge } from './testing/export-bridge';

const button = (name: string | RegExp) => page.getByRole('button', { name, exact: true });
/**
 * The digit tells this button from Export settings and Export File, whose names begin with the
 * same word.
 */
const exportButton = button(/^Export \d/);
const progressDialog = page.getByRole('dialog', { name: 'Export progress' });
const progressBar = page.getByRole('progressbar');

/**
 * An update carries a whole snapshot, not a difference: one that gives only a status has a
 * progress of 0 and the id 'job'.
 */
const snapshot = (changes: Partial<ExportJobSnapshot>): ExportJobSnapshot => ({
  jobId: 'job',
  engine: 'native-helper',
  architectureVersion: 'native-helper-v1',
  stage: 'rendering',
  status: 'running',
  message: '',
  progress: 0,
  outputPath: '/tmp/Demo.mp4',
  tempPath: '/tmp/.Demo.mp4.exporting',
  startedAtMs: Date.now(),
  ...changes,
});

/**
 * Opens a recording of 60 seconds in one segment. The answers go to the fake bridge, and the width
 * decides which resolutions the form offers.
 */
async function open(answers: BridgeAnswers = {}, width = 1920) {
  const bridge = installExportBridge(answers);
  const editor = createEditor({
    ...createRecordingProject(),
    videoSrc: 'blob:video',
    videoSources: ['blob:video'],
    videoSourcePaths: ['/tmp/a.mp4'],
    sourceVideoDimensions: { width, height: 720 },
    videoSegments: [{ id: 'whole', startTime: 0, endTime: 60 }],
  });
  // No question is open at first. A test opens the one about unsaved work by setting answerDiscard
  // to a function.
  const overlays = createStore<SessionOverlayState>({
    answerDiscard: null,
    deletesRecording: false,
    recoveryNotice: null,
    proxyProgress: null,
  });
  // Holds just the members that the rendered components use here, hence the cast further down. The
  // project is reported as unsaved after an export, and the tests then expect a Save project
  // button.
  const session = {
    overlays,
    dismissError: () => editor.setView({ error: null }),
    resolveAfterExport: vi.fn(async () => ({ projectSaved: false })),
    saveFromExportDialog: async () => null,
  };
  await render(
    <>
      <ExportControl editor={editor} session={session} />
      <ErrorDialog editor={editor} session={session} />
      <SessionOverlays editor={editor} session={session as Partial<EditorSession> as EditorSession} />
      <TooltipLayer />
    </>,
  );
  const update = (changes: Partial<ExportJobSnapshot>) => bridge.push('export:job-update', snapshot(changes));
  // Waits for exactly one start, so a second exportStart call that has already been made fails the
  // test as well.
  const untilStarted = () => expect.poll(() => bridge.callsOf('exportStart')).toHaveLength(1);
  return { bridge, editor, session, update, untilStarted };
}

beforeEach(async () => {
  await page.viewport(900, 800);
  // Keeps expected messages out of the test output. The afterEach below brings the real console
  // back.
  for (const level of ['info', 'error'] as const) vi.spyOn(console, level).mockImplementation(() => {});
});
afterEach(() => vi.restoreAllMocks());

test('an export pauses the preview, follows its own job and ends in the success dialog', async () => {
  const { bridge, editor, session, update, untilStarted } = await open();
  // Starts the playback first, as the check for a paused preview would otherwise prove nothing.
  editor.store.setIsPlaying(true);
  await button('Export settings').click();
  await button('Export File').click();
  await untilStarted();
  expect([editor.store.getSnapshot().isPlaying, editor.getView().isExporting]).toEqual([false, true]);

  // If the page followed this foreign job, the export would end as failed before the 30% below
  // could appear.
  update({ jobId: 'other', status: 'failed', progress: 0.9 });
  update({ progress: 0.3 });
  await expect.element(progressBar).toHaveTextContent('30%');
  // Neither Space nor Escape may cancel a running export. The check of exportCancel below would
  // show a call from either key.
  await userEvent.keyboard(' {Escape}');
  update({ status: 'completed', progress: 1 });
  await expect.element(page.getByRole('dialog')).toHaveTextContent('Export • 30FPS • 1080pExported successfully.');
  expect(bridge.callsOf('exportCancel')).toEqual([]);
  // The function is the control's shouldSave, which the session can call to find out whether to
  // save the project.
  expect(session.resolveAfterExport).toHaveBeenCalledExactlyOnceWith('/tmp/Demo.mp4', expect.any(Function));
  expect(bridge.callsOf('showRecordingExportCompleteNotification')).toEqual([['/tmp/Demo.mp4']]);
  expect(bridge.callsOf('revealPath')).toEqual([]);
  // For arrays, toMatchObject also compares the length, so this proves that exactly one event was
  // sent.
  expect(bridge.callsOf('trackEvent')).toMatchObject([
    ['video_export_finished', { status: 'completed', fps: 30, engine: 'Native helper' }],
  ]);
  expect(editor.getView().isExporting).toBe(false);
  await expect.element(button('Save project')).toHaveFocus();
  // The offer to save belongs to the exported project. It has to go when another project is open,
  // while the dialog itself stays until Escape.
  editor.edit((document) => ({ ...document, projectId: 'another' }));
  await expect.element(button('Save project')).not.toBeInTheDocument();
  await userEvent.keyboard('{Escape}');
  await expect.element(page.getByRole('dialog')).not.toBeInTheDocument();
});

test('an export shows a trim that waits as the timeline does', async () => {
  const { bridge, editor, untilStarted } = await open();
  const times = { draftStartTime: 0, draftEndTime: 20, baselineStartTime: 0, baselineEndTime: 60 };
  editor.selection.selectSegment('whole');
  // The trim exists only in the view. The segment in the document still ends at 60, so the 20 in
  // the exported scene can come only from the draft.
  editor.setView({ pendingSegmentTrim: { segmentId: 'whole', side: 'end', ...times } });
  await exportButton.click();
  await untilStarted();
  expect(bridge.callsOf('exportStart')[0]![0].scene.videoSegments).toMatchObject([{ startTime: 0, endTime: 20 }]);
});

test('a job that fails before its id is known ends in the error dialog, which reports even when it can’t copy', async () => {
  const { bridge, session, update } = await open({ copyTextToClipboard: () => {}, openExternalLink: () => {} });
  // Pushes the failure before returning the id. The page can't yet tell that the update is about
  // its own job, and must not lose it, since no second one follows.
  bridge.answers.exportStart = () => {
    update({ status: 'failed', errorMessage: 'The disk is full.' });
    return { jobId: 'job' };
  };
  await exportButton.click();
  await button('Copy').click();
  await expect.element(button('Copied')).toBeVisible();
  expect(bridge.callsOf('copyTextToClipboard')).toEqual([
    ["Export failed\nThe video export didn't finish successfully.\nThe disk is full."],
  ]);

  // With a clipboard that rejects, the dialog shows Failed, but the feedback page must open all
  // the same.
  bridge.answers.copyTextToClipboard = () => Promise.reject(new Error('No clipboard.'));
  await button('Report Error').click();
  await expect.element(button('Failed')).toBeVisible();
  expect(bridge.callsOf('openExternalLink')).toEqual([[FEEDBACK_URL]]);
  await button('Continue').click();
  await expect.element(exportButton).toBeVisible();
  expect(session.resolveAfterExport).not.toHaveBeenCalled();
});

test('the dialogs of an export that begins or ends behind the question about unsaved work wait for its answer', async () => {
  let choose = (_path: string) => {};
  // The save dialog stays open until choose is called, so the question can appear before the
  // export starts. The Promise constructor runs its callback at once, so choose is already the
  // real function below.
  const chosen = new Promise<string>((resolve) => {
    choose = resolve;
  });
  const { editor, session, update, untilStarted } = await open({ chooseExportOutputPath: () => chosen });
  // Opens the question and waits until it is visible. Its answer closes it again, and the spy
  // records which answer was given.
  const ask = async () => {
    const answer = vi.fn(() => session.overlays.update({ answerDiscard: null }));
    session.overlays.update({ answerDiscard: answer });
    await expect.element(button('Keep Editing')).toBeVisible();
    return answer;
  };
  // The selector matches the roles dialog and alertdialog, so it counts the question as well as
  // any dialog that wrongly joins it.
  const isAlone = () => document.querySelectorAll('[role$=dialog]').length === 1;
  await exportButton.click();
  await ask();
  choose('/tmp/Demo.mp4');
  await untilStarted();
  editor.setView({ error: createAppUiError('Couldn’t make the transcript', 'The model is gone.') });
  // Gives the page a frame in which a dialog could appear too early. Without it, the count might
  // be taken before React has rendered.
  await nextFrame();
  expect(isAlone()).toBe(true);
  // The answer releases what was held back: the error appears, and the progress of the export is
  // checked after the error is gone.
  await button('Keep Editing').click();
  await expect.element(page.getByText('The model is gone.')).toBeVisible();
  editor.setView({ error: null });
  await expect.element(progressDialog).toBeVisible();

  const answer = await ask();
  update({ status: 'completed' });
  // Waits until the export has really ended behind the question, so that Escape is pressed while
  // the success dialog is being held back.
  await expect.poll(() => session.resolveAfterExport.mock.calls.length).toBe(1);
  await expect.poll(() => editor.getView().isExporting).toBe(false);
  // Escape has to reach the question, which answers false, and not the success dialog. That one
  // appears afterwards and takes the focus.
  await userEvent.keyboard('{Escape}');
  expect(answer).toHaveBeenCalledExactlyOnceWith(false);
  await expect.element(button('Save project')).toHaveFocus();
});

test('cancelling the save dialog or the export is no error', async () => {
  // A null path stands for a save dialog that the user has cancelled.
  const { bridge, update, untilStarted } = await open({ chooseExportOutputPath: () => null });
  await exportButton.click();
  await expect.poll(() => bridge.callsOf('chooseExportOutputPath')).toHaveLength(1);
  bridge.answers.chooseExportOutputPath = () => '/tmp/Demo.mp4';
  // The second click must start an export, which shows that the cancelled save dialog left the
  // control ready for use.
  await exportButton.click();
  await untilStarted();
  await button('Cancel export').click();
  expect(bridge.callsOf('exportCancel')).toEqual([['job']]);
  // Asking for the cancel is not the end: the dialog stays until the job itself reports that it is
  // cancelled.
  await expect.element(progressDialog).toBeVisible();
  update({ status: 'cancelled' });
  await expect.element(exportButton).toBeVisible();
  // The list has one event for two attempts, so the cancelled save dialog isn't counted as an
  // export.
  expect(bridge.callsOf('trackEvent')).toMatchObject([
    ['video_export_finished', { status: 'cancelled', engine: null }],
  ]);
});

test('a cancel ends the export at once while it is still being prepared', async () => {
  // Holds the preparation at the question for the helper's abilities until the test resolves it.
  const capabilities = Promise.withResolvers<NativeExportCapabilities>();
  const { bridge } = await open({ exportGetCapabilities: () => capabilities.promise });
  await exportButton.click();
  await button('Cancel export').click();
  await expect.element(exportButton).toBeVisible();
  // The button is back although the preparation still runs. Once that goes on, it must notice the
  // cancel and not start a job.
  expect(isPreparingExport()).toBe(true);
  capabilities.resolve(CAPABLE_HELPER);
  await expect.poll(isPreparingExport).toBe(false);
  expect(bridge.callsOf('exportStart')).toEqual([]);
});

test('a menu’s request switches the format and starts at once; one during the export is dropped', async () => {
  const { bridge, editor, update, untilStarted } = await open();
  editor.setView({ exportRequest: { id: 1, format: 'gif' } });
  // Replaces request 1 in the view right away. The GIF below is exported only if request 1 was
  // taken as soon as it was set.
  editor.setView({ exportRequest: { id: 2, format: 'mp4' } });
  await untilStarted();
  editor.setView({ exportRequest: { id: 3, format: 'mp4' } });
  // The scene of a GIF carries 720p, while the dialog and the form name its size as 640px.
  expect(bridge.callsOf('exportStart')[0]![0].scene.exportSettings).toMatchObject({
    format: 'gif',
    frameRate: 15,
    resolution: '720p',
  });
  await expect.element(page.getByText('Export • 15FPS • 640px')).toBeVisible();
  update({ status: 'cancelled' });
  await button('Export settings').click();
  await expect.element(button('640px')).toHaveAttribute('aria-pressed', 'true');
  // Presses the GIF's size by hand, so that the checks after the switch to MP4 also cover a click
  // on it.
  await button('640px').click();
  await button('MP4').click();
  // The fixed size and frame rate of a GIF must not replace the settings for videos.
  await expect.element(button('30FPS')).toHaveAttribute('aria-pressed', 'true');
  await expect.element(button('1080p')).toHaveAttribute('aria-pressed', 'true');
  // One save dialog in all: the two dropped requests didn't even ask for a path.
  expect(bridge.callsOf('chooseExportOutputPath')).toEqual([['gif']]);
});

test('a small recording is offered at its own size only, and not while a voiceover is being made', async () => {
  const { editor } = await open({}, 1280);
  await button('Export settings').click();
  // The pattern is anchored at both ends, so any further resolution in the group would fail it.
  await expect.element(page.getByRole('group', { name: 'Resolution' })).toHaveTextContent(/^Resolution720p$/);
  // Against 1080p, 720p has 4/9 of the pixels: 60 × 4/9 × 0.42 is 11.2 seconds of work. With the
  // helper's fixed costs, this rounds to 13s.
  await expect.element(page.getByRole('dialog')).toHaveTextContent('Estimated export time13sEstimated output size75MB');
  editor.setView({ voiceover: { phase: 'countdown', count: 3 } });
  await expect.element(button('Export File')).toBeDisabled();
  await expect.element(exportButton).toBeDisabled();
});

test('a page that opens shows a running export that no window shows, not a share’s, and leaves its own project unsaved', async () => {
  // The three jobs differ in progress, so the 40% below proves which one was picked. It is the
  // last in the list, so taking simply the first would show 70%.
  const share = snapshot({ jobId: 'share', progress: 0.7, tempPath: '/tmp/shares/export.tmp.mp4' });
  const jobs = [
    { ...share, isOtherWindows: false },
    { ...snapshot({ jobId: 'other', progress: 0.6 }), isOtherWindows: true },
    { ...snapshot({ progress: 0.4 }), isOtherWindows: false },
  ];
  const { session, update } = await open({ listExportJobs: () => jobs });
  await expect.element(progressBar).toHaveTextContent('40%');
  update({ status: 'completed' });
  await expect.element(page.getByText('Exported successfully.')).toBeVisible();
  // This page didn't start the export, so its own project may differ from the exported one and is
  // neither saved nor offered for saving.
  await expect.element(button('Save project')).not.toBeInTheDocument();
  expect(session.resolveAfterExport).not.toHaveBeenCalled();
});

test('Escape closes the success dialog from its first moment, before it has the focus', async () => {
  const { update, untilStarted } = await open();
  await button('Export settings').click();
  await button('Export File').click();
  await untilStarted();
  update({ status: 'completed' });
  // Looks every millisecond to catch the dialog as soon as its text is there, and returns the
  // element that has the focus at that moment.
  const focused = await vi.waitUntil(
    () => document.body.textContent.includes('successfully') && document.activeElement,
    { interval: 1, timeout: 10_000 },
  );
  // The focus must already have left the export trigger, or Escape would go to the popover's side
  // of the page.
  expect(focused.closest('[data-export-trigger]')).toBeNull();
  // Dispatches the key directly. The asynchronous userEvent.keyboard would leave time for the
  // focus to move into the dialog, and the case would be missed.
  focused.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape', bubbles: true, cancelable: true }));
  await expect.element(page.getByText('Exported successfully.')).not.toBeInTheDocument();
});
