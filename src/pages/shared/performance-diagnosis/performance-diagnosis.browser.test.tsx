/*
 * Runs the performance diagnosis through its dialogs in a browser, with a fake page bridge in
 * place of the file system and save dialog. The clock is moved forward by a shared offset while
 * real timers keep ticking, so the component notices the skipped time at its next tick. Each test
 * installs its bridge before startCapturing renders the component.
 */
import { createRef } from 'react';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { isEditorPerformanceCaptureActive } from '#page-services/diagnostics/performance-capture';
import { installFakePageBridge } from '#page-services/testing/fake-page-bridge';
import { PerformanceDiagnosis, type PerformanceDiagnosisHandle } from './performance-diagnosis';

/** Time added to the clock, so that the test needn't wait. Timers aren't faked. */
let skippedMs = 0;

beforeEach(() => {
  // The original must be taken before the spy replaces it, or the mock would call itself without
  // end. Binding keeps the receiver that the native method needs.
  const now = performance.now.bind(performance);
  vi.spyOn(performance, 'now').mockImplementation(() => now() + skippedMs);
});
afterEach(() => vi.restoreAllMocks());

const button = (name: string) => page.getByRole('button', { name, exact: true });

async function startCapturing() {
  const ref = createRef<PerformanceDiagnosisHandle>();
  // The layer named "my name" stands for text that must not get into a report; the first test
  // expects only the zoom count to remain.
  const context = { mediaWidth: 1920, mediaHeight: 1080, layerCounts: { 'my name': 1, zoom: 2 }, enabledEffects: [] };
  await render(<PerformanceDiagnosis ref={ref} editorKind="recording" getProjectContext={() => context} />);
  ref.current!.open();
  await button('Start Diagnosis').click();
  await expect.element(page.getByText('Get ready')).toBeVisible();
  // Skips the countdown, after which the status bar shows its first suggestion.
  skippedMs += 3000;
  await expect.element(page.getByRole('status')).toHaveTextContent('Play the recording');
}

test('a report whose save was cancelled can be saved again', async () => {
  const bridge = installFakePageBridge({
    getPerformanceDiagnosisDefaultPath: () => '/Downloads/diagnosis.json',
    showSaveDialog: () => ({ canceled: true, filePath: '' }),
    writeBinaryFile: () => {},
  });
  await startCapturing();
  // Skips the whole measurement. The save dialog then answers as cancelled, which leads to the
  // unsaved report.
  skippedMs += 30_000;
  await expect.element(page.getByText('The completed report has not been saved.')).toBeVisible();

  bridge.answers.showSaveDialog = ({ defaultPath }) => ({ canceled: false, filePath: defaultPath! });
  await button('Save Again').click();
  await expect.element(page.getByText('/Downloads/diagnosis.json')).toBeVisible();
  // The second argument of the write call holds the bytes of the JSON file.
  const report = JSON.parse(new TextDecoder().decode(bridge.callsOf('writeBinaryFile')[0]![1]));
  expect(report.version).toBe(3);
  expect(report.projectContext).toMatchObject({ editorKind: 'recording', mediaWidth: 1920 });
  expect(report.projectContext.layerCounts).toEqual({ zoom: 2 });
});

test('cancelling from the status bar ends the capture and saves nothing', async () => {
  const bridge = installFakePageBridge();
  await startCapturing();
  await button('Cancel diagnosis').click();
  await expect.element(page.getByRole('status')).not.toBeInTheDocument();
  // The bar could vanish while measuring goes on, so the capture itself is checked too.
  expect(isEditorPerformanceCaptureActive()).toBe(false);
  expect(bridge.callsOf('showSaveDialog')).toEqual([]);
});
