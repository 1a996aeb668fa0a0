import type { AnalyticsExceptionPayload, AnalyticsExceptionSource } from '#contracts/application/diagnostics';
import type { AnalyticsProperties } from '#contracts/channels/analytics';
import { offeredBridge } from '../page-bridge';

/** Names of all events that pages send to product analytics. */
type ProductEvent =
  | 'area_preset_shortcut_used'
  | 'auto_save_project_prompt_answered'
  | 'auto_save_project_prompt_shown'
  | 'capture_completed'
  | 'capture_copied'
  | 'capture_crop_applied'
  | 'capture_exported'
  | 'capture_overlay_added'
  | 'error_occurred'
  | 'permission_result'
  | 'preset_applied'
  | 'preset_saved'
  | 'project_action'
  | 'recording_asset_added'
  | 'recording_completed'
  | 'recording_voiceover_added'
  | 'recording_voiceover_started'
  | 'share_action_failed'
  | 'share_updated'
  | 'timeline_segment_split'
  | 'transcript_action'
  | 'transcript_edit_session_summary'
  | 'transcript_generated'
  | 'video_export_finished'
  | 'zoom_added';

/** Reports an event. The main process sends it only if somebody is signed in and analytics is on. */
export function trackEvent(event: ProductEvent, properties?: AnalyticsProperties): void {
  offeredBridge().trackEvent?.(event, properties);
}

const MAX_REPORTS_PER_PAGE = 20;
/** Shortest time between two reports of the same error, because an error in a drawing loop repeats with every frame. */
const SAME_ERROR_PAUSE_MS = 30_000;

let reportCount = 0;
const lastReportAt = new Map<string, number>();

type ErrorDescription = Omit<AnalyticsExceptionPayload, 'source'>;

function describe(failure: unknown, componentStack?: string): ErrorDescription {
  if (!(failure instanceof Error)) {
    const message = typeof failure === 'string' ? failure : `Unhandled non-Error value (${typeof failure})`;
    return { name: 'NonErrorRejection', message };
  }
  return {
    name: failure.name || 'Error',
    message: failure.message || 'Unknown error',
    ...(failure.stack && { stack: failure.stack }),
    ...(componentStack && { componentStack }),
  };
}

/** Reports an unhandled error, equal ones at most twice a minute. */
export function trackErrorEvent(source: AnalyticsExceptionSource, failure: unknown, componentStack?: string): void {
  if (reportCount >= MAX_REPORTS_PER_PAGE) return;
  const description = describe(failure, componentStack);
  const signature = [source, description.name, description.message, description.stack?.split('\n')[1] ?? ''].join(':');
  const now = Date.now();
  if (now - (lastReportAt.get(signature) ?? Number.NEGATIVE_INFINITY) < SAME_ERROR_PAUSE_MS) return;
  lastReportAt.set(signature, now);
  reportCount += 1;
  trackEvent('error_occurred', {
    source,
    error_class: failure instanceof Error ? description.name : typeof failure,
  });
  offeredBridge().trackException?.({ source, ...description });
}
