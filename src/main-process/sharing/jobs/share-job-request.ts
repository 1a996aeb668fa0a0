/*
 * Turns an unknown value from a page into a share request that the job code can store and export.
 * The small helpers each check one kind of value and return it in its final form, and the exported
 * function combines them with imported checks. The first failed check ends the work with an error
 * that names the field. Paths are checked against folders that the caller supplies.
 */
import { isValidEmail } from '#contracts/account/email-address';
import type { Size } from '#contracts/base/geometry';
import { isJsonObject } from '#contracts/base/json';
import {
  SHARE_COMMENTS_MODES,
  SHARE_EXPIRY_DAYS,
  SHARE_VISIBILITIES,
  type StartShareJobRequest,
} from '#contracts/sharing/share-job';
import { MAX_SHARE_VIEWERS } from '#contracts/sharing/share-service';
import { assertAbsolute, rebuildAssetManifest } from '../../export/export-request';
import { assertPathWithinRoot } from '../../shell/files/managed-paths';
import { assertBoundedTitle } from '../../shell/ipc/argument-validators';
import { assertNonBlankText, assertOneOf } from '../share-arguments';

function assertAllowedEmails(value: unknown): string[] {
  if (value == null) return [];
  // Counts the emails before duplicates are merged: 101 copies of one address are refused,
  // although one would remain.
  if (!Array.isArray(value) || value.length > MAX_SHARE_VIEWERS) {
    throw new Error(`allowedEmails must contain at most ${MAX_SHARE_VIEWERS} emails.`);
  }
  const emails = value.map((email) => {
    if (typeof email !== 'string') throw new Error('allowedEmails must contain strings.');
    if (!isValidEmail(email)) throw new Error('allowedEmails must contain valid emails.');
    // Lower case and trimming make equal addresses identical, which the `Set` below relies on to
    // merge them.
    return email.trim().toLowerCase();
  });
  return [...new Set(emails)];
}

function assertPositive(value: unknown, label: string): number {
  // `NaN` and `Infinity` need the finite check, as neither is caught by `<= 0`. Text such as
  // "1280" is refused, not converted.
  if (typeof value !== 'number' || !Number.isFinite(value) || value <= 0) {
    throw new Error(`${label} must be a positive number.`);
  }
  return value;
}

function assertSize(value: unknown, label: string): Size {
  // A value that isn't an object is treated as an empty one, so the error names the missing width,
  // as in "croppedSize.width must be a positive number."
  const { width, height } = isJsonObject(value) ? value : {};
  return { width: assertPositive(width, `${label}.width`), height: assertPositive(height, `${label}.height`) };
}

export async function assertStartShareJobRequest(
  value: unknown,
  roots: { manifestRoot: string; tempAssetRoot: string },
): Promise<StartShareJobRequest> {
  if (!isJsonObject(value)) throw new Error('Share job request must be an object.');
  const { intent, output } = value;
  if (intent !== 'create' && intent !== 'update') throw new Error('intent must be "create" or "update".');
  const targetShareId = intent === 'update' ? assertNonBlankText(value.targetShareId, 'targetShareId') : null;
  // Null and undefined both pass, but an empty string is refused.
  if (intent === 'create' && value.targetShareId != null) {
    throw new Error('targetShareId must not be set when intent is "create".');
  }
  const visibility = assertOneOf(SHARE_VISIBILITIES, value.visibility ?? 'public', 'visibility');
  const allowedEmails = assertAllowedEmails(value.allowedEmails);
  // Tests the cleaned list, so an update may still send an empty list or none.
  if (intent === 'update' && allowedEmails.length > 0) {
    throw new Error('Access changes must use the share access controls, not Update link.');
  }
  const label = 'manifestPath';
  const manifestPath = await assertPathWithinRoot(assertAbsolute(value.manifestPath, label), roots.manifestRoot, label);
  if (!isJsonObject(output)) throw new Error('output must be an object.');
  // Names its fields one by one, so that unknown ones are dropped. `createShareJobRecord` spreads
  // what it gets into the stored job, where an added `authorizationId` would otherwise end up.
  return {
    intent,
    targetShareId,
    visibility,
    allowedEmails,
    manifestPath,
    sourceProjectId: assertNonBlankText(value.sourceProjectId, 'sourceProjectId'),
    title: assertBoundedTitle(value.title),
    expiryDays: assertOneOf(SHARE_EXPIRY_DAYS, value.expiryDays, 'expiryDays'),
    commentsMode: assertOneOf(SHARE_COMMENTS_MODES, value.commentsMode, 'commentsMode'),
    exportFingerprint: assertNonBlankText(value.exportFingerprint, 'exportFingerprint'),
    // Checks only the places of temporary files. The export checks the rest of the request.
    assetManifest: (await rebuildAssetManifest(
      value.assetManifest,
      roots.tempAssetRoot,
    )) as StartShareJobRequest['assetManifest'],
    qualityPlan: value.qualityPlan as StartShareJobRequest['qualityPlan'],
    output: { durationMs: assertPositive(output.durationMs, 'output.durationMs'), ...assertSize(output, 'output') },
    croppedSize: value.croppedSize === null ? null : assertSize(value.croppedSize, 'croppedSize'),
  };
}
