/*
 * Keeps track of the pages that are capturing and ties shared measurements to them. The first page
 * to start resets the file range metrics and attaches the power listeners, and the last one to
 * stop detaches them. A page stops by its own message or when it ends.
 */
import type { WebContents } from 'electron';
import { resetFileRangeMetrics } from '../files/file-range-metrics';
import { onPageEnd } from '../ipc/on-page-end';
import { attachPowerDiagnosisListeners, detachPowerDiagnosisListeners } from './power-state';

/** Editor pages that are measuring their performance, each with a function that stops waiting for the end. */
const capturingPages = new Map<WebContents, () => void>();

export const hasActiveEditorPerformanceCapture = () => capturingPages.size > 0;

export function setEditorPerformanceCaptureActive(page: WebContents, active: boolean): void {
  // A repeated start must not register a second wait for the page's end, since the map holds only
  // one function per page.
  if (active === capturingPages.has(page)) return;
  if (!active) {
    capturingPages.get(page)?.();
    capturingPages.delete(page);
    if (capturingPages.size === 0) detachPowerDiagnosisListeners();
    return;
  }
  // Checked before the page is added, so that an editor that joins a running capture doesn't reset
  // the metrics of the others.
  if (capturingPages.size === 0) {
    resetFileRangeMetrics();
    attachPowerDiagnosisListeners();
  }
  const endCapture = () => setEditorPerformanceCaptureActive(page, false);
  capturingPages.set(page, onPageEnd(page, endCapture));
}
