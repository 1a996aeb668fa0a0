/*
 * Checks how one share job is picked from a list and how a changed job is merged into that list.
 */
import { expect, test } from 'vitest';
import type { ShareJobSnapshot } from '#contracts/sharing/share-job';
import { findActiveShareJob, latestByUpdatedAt, upsertShareJob } from './share-jobs';

const job = (jobId: string, updatedAt: string, changes: Partial<ShareJobSnapshot> = {}) =>
  ({ jobId, updatedAt, sourceProjectId: 'p1', stage: 'uploading', ...changes }) as ShareJobSnapshot;

const early = '2026-01-01T10:00:00Z';
/**
 * Written with an offset instead of "Z", so that both notations of UTC have to be understood.
 */
const late = '2026-01-01T10:30:00+00:00';

// The time "soon" can't be parsed and counts as minus infinity, so it loses to a valid time
// whether it comes first or second.
test('the job that changed last wins, the first of equals', () => {
  const cases: [jobs: ShareJobSnapshot[], jobId: string | undefined][] = [
    [[], undefined],
    [[job('a', early), job('b', late), job('c', early)], 'b'],
    [[job('a', late), job('b', late)], 'a'],
    [[job('a', early), job('b', 'soon')], 'a'],
    [[job('a', 'soon'), job('b', early)], 'b'],
  ];
  for (const [jobs, jobId] of cases) expect(latestByUpdatedAt(jobs)?.jobId).toBe(jobId);
});

test('the active share of a project is one that has not ended', () => {
  // The first three jobs are newer than the active one, so each would win if its stage or project
  // were not filtered out.
  const jobs = [
    job('ready', late, { stage: 'ready' }),
    job('failed', late, { stage: 'failed' }),
    job('other', late, { sourceProjectId: 'p2' }),
    job('active', early),
  ];
  expect(findActiveShareJob(jobs, 'p1')?.jobId).toBe('active');
  expect(findActiveShareJob(jobs, 'p3')).toBeNull();
});

test('an update of a job replaces it in its place', () => {
  const jobs = [job('a', early), job('b', early)];
  expect(upsertShareJob(jobs, job('a', late)).map(({ jobId, updatedAt }) => [jobId, updatedAt])).toEqual([
    ['a', late],
    ['b', early],
  ]);
  expect(upsertShareJob(jobs, job('c', late)).map(({ jobId }) => jobId)).toEqual(['a', 'b', 'c']);
});
