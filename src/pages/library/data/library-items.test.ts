/*
 * Checks how shares, upload jobs and local files become rows of the library, and which labels and
 * actions a row gets. Sample objects are built with only the fields that matter to a case, and
 * dates are set relative to now, because expiry is compared with the current time.
 */
import { expect, test } from 'vitest';
import { inDays, sampleShare, sampleShareJob } from '#shared/sharing/testing/sample-shares.ts';
import { sampleReceipt } from '../testing/sample-receipt';
import {
  buildLibraryEntries,
  buildLibraryShareItems,
  isInTab,
  isOfType,
  libraryItemActions,
  unpublishedLabel,
} from './library-items';

// "updating" wins over the newer "made" because it still runs. No job of "retried" runs, so the
// latest one counts, even though it failed. "given-up" has neither a share nor a running upload
// and gets no row.
test('a job stands on the row of its share, or on its own while it runs without one', () => {
  const shares = [sampleShare('updated'), sampleShare('retried')];
  const jobs = [
    sampleShareJob('made', { shareId: 'updated', stage: 'ready' }),
    sampleShareJob('updating', { targetShareId: 'updated', updatedAt: inDays(-1) }),
    sampleShareJob('older', { shareId: 'retried', stage: 'ready', updatedAt: inDays(-1) }),
    sampleShareJob('newer', { shareId: 'retried', stage: 'failed' }),
    sampleShareJob('starting'),
    sampleShareJob('given-up', { stage: 'failed' }),
    sampleShareJob('on-a-later-page', { shareId: 'other', stage: 'uploading', updatedAt: inDays(-1) }),
  ];
  const list = (hasListFailed: boolean) =>
    buildLibraryShareItems(shares, jobs, hasListFailed).map(({ key, job }) => [key, job?.jobId]);
  const onShares = [
    ['updated', 'updating'],
    ['retried', 'newer'],
  ];
  expect(list(false)).toEqual([['job:starting', 'starting'], ...onShares]);
  // The share "other" isn't in the list. Its running job appears only if loading failed, as
  // otherwise the share may simply be on a page not loaded yet.
  expect(list(true)).toEqual([['job:starting', 'starting'], ['other', 'on-a-later-page'], ...onShares]);
});

test.each([
  ['all', 'all', ['video', 'link', 'shot']],
  ['all', 'recording', ['video', 'link']],
  ['all', 'capture', ['shot']],
  ['exports', 'all', ['video']],
  ['shared', 'all', ['link']],
  ['pinned', 'all', ['link', 'shot']],
] as const)('the tab %s with the filter %s lists %j', (tab, filter, expected) => {
  const entries = buildLibraryEntries(buildLibraryShareItems([sampleShare('link')], []), [
    sampleReceipt('video', { kind: 'recording' }),
    sampleReceipt('shot', { createdAtIso: inDays(-2) }),
  ]);
  // Both conditions must hold. The order comes from the dates, newest first, so "shot", two days
  // old, is last.
  const listed = entries.filter((entry) => isInTab(entry, tab, new Set(['shot', 'link'])) && isOfType(entry, filter));
  expect(listed.map(({ pinId }) => pinId)).toEqual(expected);
});

// Renewal opens 7 days before the end, hence 6.9 and 7.1. Restoring needs a recovery deadline in
// the future. An expired share can still be revoked, a revoked one can't.
test.each([
  [{ expiresAt: inDays(6.9) }, 'renew', true],
  [{ expiresAt: inDays(7.1) }, false, true],
  [{ state: 'expired', recoveryDeadline: inDays(1) }, 'restore', true],
  [{ state: 'revoked', recoveryDeadline: inDays(1) }, 'restore', false],
  [{ state: 'revoked', recoveryDeadline: inDays(-1) }, false, false],
] as const)('what can be done about the end of share %#', (changes, canChangeExpiry, canRevoke) => {
  expect(libraryItemActions({ share: sampleShare('a', changes), job: null })).toMatchObject({
    canChangeExpiry,
    canRevoke,
  });
});

// A pending share can be opened only while a job uploads its video and isn't being cancelled; it
// then has no label.
test.each([
  [null, 'Pending', false],
  [{ stage: 'failed' }, 'Failed', false],
  [{ stage: 'uploading' }, null, true],
  [{ stage: 'uploading', isCancelling: true }, 'Cancelling…', false],
] as const)('a pending link whose job is %j reads %s', (changes, label, canOpen) => {
  const item = { share: sampleShare('a', { state: 'pending' }), job: changes && sampleShareJob('a', changes) };
  expect(unpublishedLabel(item)).toBe(label);
  expect(libraryItemActions(item)).toMatchObject({ canOpen, canCopy: canOpen });
});

test('a job that waits for a sign-in can be cancelled, and only one that has failed can be retried', () => {
  // Both jobs are retryable, so the stage alone makes the difference.
  const actionsAt = (stage: 'awaiting_auth' | 'failed') =>
    libraryItemActions({ share: null, job: sampleShareJob('a', { stage, retryable: true }) });
  expect(actionsAt('awaiting_auth')).toMatchObject({ canCancel: true, canRetry: false });
  expect(actionsAt('failed')).toMatchObject({ canCancel: false, canRetry: true });
});
