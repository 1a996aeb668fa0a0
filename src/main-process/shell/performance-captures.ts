/*
 * Tracks which editor pages are measuring, and keeps the power listeners attached from the first
 * such page until the last one stops, closes or crashes.
 */
import type { WebContents } from 'electron';
import { resetFileRangeMetrics } from './file-range-metrics';
import { attachPowerDiagnosisListeners, detachPowerDiagnosisListeners } from './power-state';

/** The editor pages that measure their performance at the moment. */
const capturingPages = new Set<WebContents>();
/**
 * Pages that already have the listeners below, so that a repeated capture doesn't add them again.
 * The weak references let closed pages be freed.
 */
const watchedPages = new WeakSet<WebContents>();

export const hasActiveEditorPerformanceCapture = () => capturingPages.size > 0;

export function setEditorPerformanceCaptureActive(page: WebContents, active: boolean): void {
  if (!active) {
    capturingPages.delete(page);
    if (capturingPages.size === 0) detachPowerDiagnosisListeners();
    return;
  }
  // Only the first capture resets the metrics, because a second page that joins would otherwise
  // erase those of the first.
  if (capturingPages.size === 0) {
    resetFileRangeMetrics();
    attachPowerDiagnosisListeners();
  }
  capturingPages.add(page);
  if (watchedPages.has(page)) return;
  watchedPages.add(page);
  const endCapture = () => setEditorPerformanceCaptureActive(page, false);
  page.on('destroyed', endCapture);
  page.on('render-process-gone', endCapture);
}
