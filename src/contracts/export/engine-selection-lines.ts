import type { ExportStartRequest } from './export-job';

/** Formats a console line about the engine that an export uses. */
export const formatExportPathLine = (id: string, event: string, details: object): string =>
  `[export-path][${id}] ${event} ${JSON.stringify(details)}`;

/** Describes which engine was chosen for a job, and why not the native one. */
export function listEngineSelectionLines(jobId: string, request: ExportStartRequest): string[] {
  const { engine, engineSelectionReason, engineSelectionAudit: audit } = request;
  const selection = request.engineSelectionTelemetry ?? {
    selectedEngine: engine,
    engineSelectionReason,
    architectureVersion: request.scene.architectureVersion,
    manifestVersion: request.manifestVersion ?? null,
    capabilityReport: request.engineSelectionCapabilityReport ?? null,
  };
  const lines = [formatExportPathLine(jobId, 'engine_selected', audit?.engineSelected ?? selection)];
  if (engine !== 'renderer') return lines;
  const fallback = audit?.engineFallbackReason ?? { reason: engineSelectionReason, ...selection };
  return [...lines, formatExportPathLine(jobId, 'engine_fallback_reason', fallback)];
}
