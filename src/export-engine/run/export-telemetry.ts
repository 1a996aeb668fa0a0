import { formatExportPathLine } from '#contracts/export/engine-selection-lines';
import type { ExportTelemetrySummary } from '#contracts/export/export-job';

type Details = Record<string, unknown>;

declare global {
  /** Telemetry of the last export, which developers can inspect in the page's console. */
  var __lastExportPathTelemetry: ExportTelemetrySummary | undefined;
  var __exportPathTelemetryHistory: ExportTelemetrySummary[] | undefined;
}

const HISTORY_LENGTH = 20;

/** Value of a telemetry field that tells which part of the video is affected. It is always all of it. */
export const SCOPE = 'all_render';

/** Records an export's telemetry: which renderer it uses and why, and the duration of each stage. */
export class ExportTelemetry {
  private readonly runId = `exp-${Date.now().toString(36)}-${Math.random().toString(36).slice(2, 8)}`;
  private readonly startedAtMs = performance.now();
  private readonly events: ExportTelemetrySummary['events'] = [];

  constructor(
    private readonly initialContext: Details,
    private readonly onSummary?: (summary: ExportTelemetrySummary) => void,
  ) {
    this.record('start', initialContext);
  }

  record(event: string, details: Details = {}): void {
    this.events.push({ tMs: performance.now() - this.startedAtMs, event, details });
    console.log(formatExportPathLine(this.runId, event, details));
  }

  finish(status: ExportTelemetrySummary['status'], details: Details): void {
    const { runId, initialContext, events } = this;
    const summary = {
      runId,
      status,
      durationMs: performance.now() - this.startedAtMs,
      initialContext,
      details,
      events,
    };
    console.log(formatExportPathLine(runId, 'summary', summary));
    try {
      this.onSummary?.(summary);
    } catch (error) {
      console.warn('[video-encoder] Export telemetry callback failed.', error);
    }
    globalThis.__lastExportPathTelemetry = summary;
    const history = globalThis.__exportPathTelemetryHistory ?? [];
    globalThis.__exportPathTelemetryHistory = [...history, summary].slice(-HISTORY_LENGTH);
  }
}
